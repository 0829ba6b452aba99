/*
 * Runs the configuration decoder on one complete sample and on copies with faults in them. The
 * sample must be read with its unknown key dropped, and each faulty copy must give an error text
 * that names what is wrong. The copies come from `errorOf`, which lays the changes over the
 * sample.
 */
import { expect, test } from "vitest";
import { decodeAppConfig } from "./appConfig.ts";

const config = {
  alertUrl: "",
  alternativeBackendUrls: ["https://beta.example.com"],
  appVersion: "20250305120000",
  cmsUrl: "",
  currentBackendUrl: "https://backend.example.com",
  defaultBackendUrl: "https://backend.example.com",
  deviceTest: false,
  embedMapApiKey: "",
  environment: "production",
  liveOrdersConfirmForReal: true,
  mapboxAccessToken: "",
  mapStyleUrl: "",
  overrideAuthToken: null,
  overrideLocale: "en-GB",
  platform: "Web",
  securityPolicy: "play",
  sentryRelease: "",
  unknownKey: 5,
};
/**
 * Gives an empty text when the decoding succeeds, so a `toContain` check fails if a faulty
 * configuration is accepted.
 */
const errorOf = (changes: object): string => {
  const result = decodeAppConfig({ ...config, ...changes });
  return result.ok ? "" : result.error;
};

test("A configuration is read with its optional keys missing, null or set", () => {
  const result = decodeAppConfig(config);
  expect(result.ok && result.value).toMatchObject({ overrideLocale: "EN_GB", platform: "Web" });
  expect(result.ok && result.value.overrideAuthToken).toBeUndefined();
  expect(result.ok && "unknownKey" in result.value).toBe(false);
});

test("The error names every key at fault", () => {
  // The explicit `undefined` overwrites the sample's list in the spread, so that key is decoded as
  // if it were missing.
  const error = errorOf({
    environment: "prod",
    platform: "BeOS",
    securityPolicy: 1,
    alternativeBackendUrls: undefined,
  });
  expect(error).toContain(String.raw`Unrecognized environment: \"prod\"`);
  expect(error).toContain(String.raw`Unrecognized platform: \"BeOS\"`);
  expect(error).toContain('(ErrorAtProperty "securityPolicy" (TypeMismatch "String" "Number"))');
  expect(error).toContain('(ErrorAtProperty "alternativeBackendUrls" (TypeMismatch "array" "Undefined"))');
  expect(errorOf({ overrideLocale: "xx" })).toContain("Unrecognized locale");
});
