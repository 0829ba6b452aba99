import { dirname, relative, resolve, sep } from "node:path";

// From the ground up: a floor of src/ imports from itself and from those before it; tests and their fixtures may look anywhere.
const floors = [
  "core",
  "i18n",
  "fennic",
  "form",
  "model",
  "backend",
  "device",
  "printers",
  "stores",
  "ui",
  "features",
  "shell",
];

// What a feature offers to the others; "*" is every file that stands directly in its folder.
const offered = {
  cart: ["*", "creator/itemCreator", "creator/modifierGroup", "creator/parts"],
  delivery: [
    "courierMarketDialog",
    "courierRules",
    "deliveryCommands",
    "deliveryStatus",
    "emptyDeliveries",
    "jobs",
    "paymentMethodDialog",
  ],
  fiscal: ["fiscalServices", "fiscalSettings", "orderReceipt", "orderReceiptFlow", "receiptAction", "receiptLines"],
  invoices: ["editedInvoice"],
  orders: ["itemDetails"],
  printing: ["*"],
  reports: ["reportPage", "reportPeriod"],
  till: ["outbox"],
};

const downwards = {
  create(context) {
    const place = (path) => relative(context.cwd, path).split(sep);
    const [top, floor, feature] = place(context.filename);
    const level = floors.indexOf(floor);
    if (top !== "src" || level < 0 || /\.(test|bench|fixture)\.ts$/.test(context.filename)) return {};
    const problem = ([toTop, to, other, ...file]) => {
      if (toTop !== "src" || !floors.slice(0, level + 1).includes(to)) {
        return `src/${floor} lies below ${toTop}/${to}: move what both need down, or take it as an argument.`;
      }
      if (floor !== "features" || to !== "features" || other === feature || file.length === 0) return undefined;
      const name = file.join("/").replace(/\.ts$/, "");
      const offers = offered[other] ?? [];
      if (offers.includes(name) || (file.length === 1 && offers.includes("*"))) return undefined;
      return `${other} keeps ${name} to itself: take it as an argument, move it down, or offer it in scripts/floors.js.`;
    };
    const check = ({ source }) => {
      if (source?.type !== "Literal" || !source.value.startsWith(".")) return;
      if (source.value.endsWith(".fixture.ts")) {
        context.report({ node: source, message: "Fixtures are for tests alone: the program never loads them." });
      }
      const message = problem(place(resolve(dirname(context.filename), source.value)));
      if (message) context.report({ node: source, message });
    };
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    };
  },
};

export default { meta: { name: "house" }, rules: { downwards } };
