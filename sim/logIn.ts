import { WebSocket } from "ws";
import { makeBackend, makeUnauthBackend } from "../src/backend/backend.ts";
import type { Backend, BackendHost } from "../src/backend/backend.ts";
import type { LiveQuerySocket } from "../src/backend/liveQueryConnection.ts";
import { hostTimer } from "../src/core/timer.ts";
import { nowUTCTime } from "../src/core/utcTime.ts";

const nodeHost: BackendHost = {
  fetch,
  openSocket: (address) => new WebSocket(address) as unknown as LiveQuerySocket,
  timer: hostTimer,
  now: nowUTCTime,
  random: Math.random,
};

/** For tests: a terminal's session with a simulator, through the program's own clients. */
export async function logIn(url: string, code: string, host = nodeHost): Promise<Backend> {
  const options = { locale: "PL", appVersion: "1", url, host } as const;
  const request = { code, deviceName: "Test", deviceInfo: undefined };
  const answer = await makeUnauthBackend(options).loginWithAuthCode(request, new AbortController().signal);
  if (!answer.ok || answer.value.tag === "LoginWithAuthCodeFailure") throw new Error(`Nobody logs in with ${code}`);
  const { authToken } = answer.value;
  return makeBackend({ ...options, securityPolicy: "unrestricted", sessionId: "s", authToken });
}
