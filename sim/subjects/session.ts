import type { Subject } from "../subject.ts";
import { leaveTerminal, newToken } from "../tokens.ts";
import { report, staffInfoOf } from "../world.ts";

/** Numbers that two people have, and that are no numbers. */
const [ambiguousPhone, invalidPhone] = ["500100198", "500100199"];

const lastDigits = (phone: string): string => phone.replace(/\D/g, "").slice(-9);

export const session: Subject = {
  unauthAnswers: {
    loginWithPhoneNumber({ phoneNumber }, { world }) {
      const digits = lastDigits(phoneNumber);
      if (digits.length < 9 || digits === invalidPhone) return { tag: "LoginWithPhoneNumberInvalidPhoneNumber" };
      if (digits === ambiguousPhone) return { tag: "LoginWithPhoneNumberAmbiguousPhoneNumber" };
      const member = world.staff.all().find(({ info }) => lastDigits(info.phone ?? "") === digits);
      if (member === undefined) return { tag: "LoginWithPhoneNumberStaffNotFound" };
      report(world, "Text message", `To ${phoneNumber}: your login code is ${member.loginCode}`);
      return { tag: "LoginWithPhoneNumberSuccess", phoneNumber };
    },
    loginWithAuthCode({ code }, { world }) {
      const member = world.staff.all().find(({ loginCode }) => loginCode === code);
      if (member === undefined) return { tag: "LoginWithAuthCodeFailure" };
      return { tag: "LoginWithAuthCodeSuccess", authToken: newToken(world, member) };
    },
    eventLogRequest: () => undefined,
  },

  answers: {
    getStaffInfo: (_, { world, staff }) => staffInfoOf(world, staff),
    logout(_, caller) {
      leaveTerminal(caller.world, caller);
      caller.world.endedTokens.add(caller.token);
    },
    subscribe(request, { world, staff }) {
      world.pushRegistrations.set(staff.info.terminalId, request);
    },
    unsubscribe(_, { world, staff }) {
      world.pushRegistrations.delete(staff.info.terminalId);
    },
    // The events stand in the list of calls.
    eventLogRequest: () => undefined,
    reportConfigurationIssues({ configurationIssues }, { world, staff }) {
      report(world, "Configuration issues", `${staff.name}: ${configurationIssues.join(", ") || "none"}`);
    },
  },
};
