// Writes the terminal's sounds, its icons and the markers of its map into public/. Run it again after a change: node scripts/makePublicFiles.js
import { mkdirSync, writeFileSync } from "node:fs";
import { crc32, deflateSync } from "node:zlib";

const rate = 22_050;

/** A 16-bit mono WAV file of the samples, the loudest at `peak`. */
function wav(samples, peak) {
  const loudest = loudestOf(samples);
  const file = Buffer.alloc(44 + 2 * samples.length);
  file.write("RIFF", 0);
  file.writeUInt32LE(file.length - 8, 4);
  file.write("WAVEfmt ", 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20);
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(rate, 24);
  file.writeUInt32LE(2 * rate, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write("data", 36);
  file.writeUInt32LE(2 * samples.length, 40);
  samples.forEach((sample, i) => file.writeInt16LE(Math.round((sample / loudest) * peak * 32_767), 44 + 2 * i));
  return file;
}

/** Mixes notes into a stretch of silence; the last 20 ms fade out, so that a loop doesn't click. */
function mix(seconds, notes) {
  const samples = new Float64Array(Math.round(seconds * rate));
  for (const { at, partials, attack = 0.002 } of notes) {
    const first = Math.round(at * rate);
    for (let i = first; i < samples.length; i++) {
      const t = (i - first) / rate;
      const rise = Math.min(1, t / attack);
      for (const [frequency, strength, fade] of partials) {
        samples[i] += rise * strength * Math.exp(-t / fade) * Math.sin(2 * Math.PI * frequency * t);
      }
    }
  }
  const end = 0.02 * rate;
  return samples.map((sample, i) => sample * Math.min(1, (samples.length - 1 - i) / end));
}

/** A struck metal bell: its partials aren't multiples of the lowest. */
const bell = (frequency, fade) => [
  [frequency, 1, fade],
  [2 * frequency, 0.9, 0.7 * fade],
  [2.76 * frequency, 0.7, 0.5 * fade],
  [4.07 * frequency, 0.35, 0.3 * fade],
];
const soft = (frequency) => [
  [frequency, 1, 0.45],
  [2 * frequency, 0.15, 0.25],
];
const loudestOf = (samples) => samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
/** Lifts what is quieter than the loudest: louder without a higher peak. More would make a buzz of a bell. */
function louder(samples) {
  const loudest = loudestOf(samples);
  return samples.map((sample) => Math.tanh((3 * sample) / loudest));
}

// Strikes in quick turns, around 1 to 3 kHz, stand out from fans and dishes.
const strikes = [0, 0.16, 0.32, 0.48, 0.64, 0.8];
const orderBell = louder(
  mix(
    2.2,
    strikes.map((at, i) => ({ at, partials: bell(i % 2 ? 1319 : 1047, i < 5 ? 0.15 : 0.3) })),
  ),
);
const calmAlert = mix(2.6, [
  { at: 0, partials: soft(659), attack: 0.03 },
  { at: 0.35, partials: soft(523), attack: 0.03 },
]);
const kitchenBell = louder(mix(0.9, [{ at: 0, partials: bell(1568, 0.22) }]));

/**
 * A PNG file; `colour` gives red, green and blue for a point whose coordinates run from 0 to 1. In a transparent picture it
 * gives nothing for points that aren't drawn.
 */
function png(size, colour, isTransparent = false) {
  const chunk = (type, data) => {
    const body = Buffer.concat([Buffer.from(type), data]);
    const ends = [Buffer.alloc(4), Buffer.alloc(4)];
    ends[0].writeUInt32BE(data.length);
    ends[1].writeUInt32BE(crc32(body));
    return Buffer.concat([ends[0], body, ends[1]]);
  };
  const header = Buffer.alloc(13);
  header.writeUInt32BE(size, 0);
  header.writeUInt32BE(size, 4);
  header.set([8, isTransparent ? 6 : 2], 8); // 8 bits each for red, green and blue, and how much covers what is below
  const channels = isTransparent ? 4 : 3;
  const rows = Buffer.alloc(size * (1 + channels * size));
  const fine = 4; // points per pixel in each direction, for smooth edges
  for (let y = 0; y < size; y++) {
    for (let x = 0; x < size; x++) {
      const sum = [0, 0, 0];
      let drawn = 0;
      for (let part = 0; part < fine * fine; part++) {
        const point = [x + ((part % fine) + 0.5) / fine, y + (Math.floor(part / fine) + 0.5) / fine];
        const values = colour(point[0] / size, point[1] / size);
        if (!values) continue;
        drawn++;
        values.forEach((value, i) => (sum[i] += value));
      }
      const pixel = sum.map((value) => Math.round(value / (drawn || 1)));
      if (isTransparent) pixel.push(Math.round((255 * drawn) / fine ** 2));
      rows.set(pixel, y * (1 + channels * size) + 1 + channels * x);
    }
  }
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
  return Buffer.concat([
    signature,
    chunk("IHDR", header),
    chunk("IDAT", deflateSync(rows)),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}

const isBell = (x, y) =>
  (y < 0.64 && Math.hypot(x - 0.5, y - 0.64) < 0.28) ||
  (Math.abs(x - 0.5) < 0.34 && Math.abs(y - 0.7) < 0.028) ||
  Math.hypot(x - 0.5, y - 0.32) < 0.045;
/** A reception bell on the app's dark blue. */
const icon = (x, y) => (isBell(x, y) ? [0xf6, 0xf7, 0xf9] : [0x1b, 0x15, 0x43]);

// Markers of the map. Their signs and colours are those of the status icons; a sign's coordinates run from -1 to 1.

const white = [0xff, 0xff, 0xff];
const colours = {
  neutral: [0x44, 0x57, 0x6b],
  chosen: [0x3a, 0x37, 0x96],
  waiting: [0xa1, 0x54, 0x00],
  progress: [0x17, 0x65, 0xc1],
  success: [0x1b, 0x7a, 0x3d],
  error: [0xb9, 0x1c, 0x1c],
  muted: [0x64, 0x6b, 0x73],
  restaurant: [0x1b, 0x15, 0x43],
};
/** Whether a point lies on a line that leads through the others. */
const isOnLine = (x, y, width, ...corners) =>
  corners.slice(1).some(([toX, toY], i) => {
    const [fromX, fromY] = corners[i];
    const [dx, dy] = [toX - fromX, toY - fromY];
    const along = Math.min(1, Math.max(0, ((x - fromX) * dx + (y - fromY) * dy) / (dx * dx + dy * dy)));
    return Math.hypot(x - fromX - along * dx, y - fromY - along * dy) < width / 2;
  });
const signs = {
  dot: (x, y) => Math.hypot(x, y) < 0.36,
  check: (x, y) => isOnLine(x, y, 0.24, [-0.46, 0.02], [-0.14, 0.34], [0.48, -0.3]),
  pause: (x, y) => Math.abs(y) < 0.44 && Math.abs(Math.abs(x) - 0.25) < 0.12,
  play: (x, y) => x > -0.3 && Math.abs(y) < 0.36 - 0.6 * x,
  cross: (x, y) =>
    isOnLine(x, y, 0.24, [-0.36, -0.36], [0.36, 0.36]) || isOnLine(x, y, 0.24, [-0.36, 0.36], [0.36, -0.36]),
  stop: (x, y) => Math.max(Math.abs(x), Math.abs(y)) < 0.36,
  bell: (x, y) => isBell(0.5 + 0.55 * x, 0.53 + 0.55 * y),
};

/** A pin with its tip in the middle of the lower edge. */
function pin(colour, sign, inside = colour, onIt = white) {
  const head = { y: 0.37, radius: 0.36 };
  /** The head and the two tangents to it from the tip, `rim` further in. */
  const isPin = (x, y, rim) => {
    const [radius, tip] = [head.radius - rim, 1 - 1.8 * rim];
    const slope = Math.asin(radius / (tip - head.y));
    const isTail = y > head.y + radius * Math.sin(slope) && Math.abs(x - 0.5) < (tip - y) * Math.tan(slope);
    return isTail || Math.hypot(x - 0.5, y - head.y) < radius;
  };
  return (x, y) => {
    if (!isPin(x, y, 0)) return undefined;
    if (!isPin(x, y, 0.045)) return inside === colour ? white : colour;
    return signs[sign]((x - 0.5) / 0.3, (y - head.y) / 0.3) ? onIt : inside;
  };
}

/** An arrow that points down, since the map turns it by the driver's bearing and half a circle. */
const driver = (colour) => (x, y) => {
  const distance = Math.hypot(x - 0.5, y - 0.5);
  if (distance > 0.49) return undefined;
  if (distance > 0.43) return white;
  const aside = Math.abs(x - 0.5);
  return y < 0.8 - 2.2 * aside && y > 0.36 - 0.5 * aside ? white : colour;
};

const markers = {
  restaurant: pin(colours.restaurant, "bell"),
  "delivery-unassigned": pin(colours.neutral, "dot", white, colours.neutral),
  "delivery-unassigned-filled": pin(colours.chosen, "check"),
  "delivery-awaiting": pin(colours.waiting, "pause"),
  "delivery-inDelivery": pin(colours.progress, "play"),
  "delivery-delivered": pin(colours.success, "check"),
  "delivery-notDelivered": pin(colours.error, "cross"),
  "delivery-cancelled": pin(colours.muted, "stop"),
  "driver-idle": driver(colours.neutral),
  "driver-awaiting": driver(colours.waiting),
  "driver-delivered": driver(colours.success),
  "driver-onTrip": driver(colours.progress),
};

mkdirSync("public/dist/markers", { recursive: true });
writeFileSync("public/dist/vek_bell.wav", wav(orderBell, 0.98));
writeFileSync("public/dist/vek_alert.wav", wav(calmAlert, 0.5));
writeFileSync("public/dist/vek_kds_bell.wav", wav(kitchenBell, 0.9));
for (const size of [192, 256]) writeFileSync(`public/icon-${size}.png`, png(size, icon));
// Twice as many pixels as they are drawn with
for (const [name, colour] of Object.entries(markers))
  writeFileSync(`public/dist/markers/${name}.png`, png(64, colour, true));
