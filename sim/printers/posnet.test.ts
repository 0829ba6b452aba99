/*
 * Drives the simulated POSNET printer with command sequences that it must refuse, and checks the
 * refusal. The rows of the table share the well-formed commands defined first and spoil one thing
 * each, some by spreading soup or total and replacing a field. They go through posnetSend, so the
 * texts expected here are what the program's own client makes of the printer's codes. The last
 * test sends raw bytes instead, to get a wrong checksum onto the line.
 */
import { expect, test } from "vitest";
import { posnetSend, runPosnetTask } from "../../src/printers/posnet/posnetPrinter.ts";
import { SimulatedPrinter } from "../../src/printers/simulatedPrinter.fixture.ts";
import { startPosnetPrinter } from "./posnet.ts";

const printer = new SimulatedPrinter(runPosnetTask, startPosnetPrinter);

type Command = readonly [name: string, fields?: { readonly [name: string]: string | number }];
/**
 * Amounts are in hundredths and the quantity has three decimals: 2.000 × 1000 = 2000, so changing
 * wa alone to 2001 makes the line wrong.
 */
const soup = { na: "Zupa", vt: 1, pr: 1000, il: "2.000", wa: 2000 };
const start: Command = ["trinit"];
const line: Command = ["trline", soup];
const paid: Command = ["trpayment", { ty: 0, wa: 2000 }];
const total = { to: 2000, fp: 2000, re: 0, fe: 0 };

test.each<readonly [what: string, refusal: string, commands: readonly Command[]]>([
  ["a line without a receipt", "ERR_TR_BAD_STATE", [line]],
  ["a second receipt", "ERR_TR_BAD_STATE", [start, start]],
  ["a line after the payments", "ERR_TR_BAD_STATE", [start, line, paid, line]],
  ["a footer before the total", "ERR_TR_BAD_STATE", [start, line, paid, ["trftrend"]]],
  ["a wrong sum of a line", "ERR_TR_FLD_TOTAL", [start, ["trline", { ...soup, wa: 2001 }]]],
  ["the unused VAT class", "ERR_TR_FLD_VAT", [start, ["trline", { ...soup, vt: 6 }]]],
  ["a VAT id with letters", "ERR_TIN_LENGTH", [start, line, ["trnipset", { ni: "PL12345678" }]]],
  ["a discount of nothing", "ERR_TR_DISCNT_ZERO", [start, ["trline", { ...soup, rd: 1, rn: "Gość", rw: 0 }]]],
  ["a free line", "ERR_TR_DISCNT_AFTER_NEGATIVE", [start, ["trline", { ...soup, rd: 1, rn: "Gość", rw: 2000 }]]],
  ["an empty receipt", "ERR_TR_EMPTY", [start, ["trend", total]]],
  ["too little paid", "ERR_TR_END_PAYMENT", [start, line, ["trpayment", { ty: 0, wa: 1999 }], ["trend", total]]],
  ["a wrong total", "ERR_ENDTOT_VERIFY", [start, line, paid, ["trend", { ...total, to: 1999 }]]],
  ["an amount with a point", "Błąd konwersji pola", [start, ["trline", { ...soup, pr: "10.00" }]]],
  ["a name that is too long", "Niewłaściwa długość pola", [start, ["trline", { ...soup, na: "x".repeat(81) }]]],
  ["a missing field", "Brak obowiązkowego pola", [start, ["trline"]]],
  ["an unknown command", "Nierozpoznana komenda", [["trstart"]]],
])("the printer refuses %s", async (_, refusal, commands) => {
  const done: string[] = [];
  const outcome = await printer.run(async (link) => {
    for (const [name, fields = {}] of commands) {
      await posnetSend(link, { name, fields, readReply: () => ({ value: undefined }) });
      done.push(name);
    }
  });
  expect(outcome).toContain(refusal);
  // The refusal has to meet the last command and no earlier one: in a row of four commands, three
  // must be done.
  expect(done).toHaveLength(commands.length - 1);
});

test("the printer refuses what has changed on its way", async () => {
  const answer = await printer.run((link) => {
    void link.send("\x02scnt\t#E485\x03");
    return link.receive("\x03", 1000);
  });
  // Code 5 is below 30, so the reply stands under ERR and not under scnt.
  expect(answer).toContain("ERR\t?5\t#");
});
