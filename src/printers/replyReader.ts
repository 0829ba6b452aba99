/** A reply isn't as the reader expects it. */
export class UnreadableReply extends Error {}

/** Takes a device's reply apart, from its front; throws an `UnreadableReply` that says what it expected. */
export class ReplyReader {
  readonly #text: string;
  #place = 0;
  constructor(text: string) {
    this.#text = text;
  }

  /** What hasn't been taken yet. */
  get rest(): string {
    return this.#text.slice(this.#place);
  }

  expect(text: string): void {
    if (!this.takeIf(text)) throw new UnreadableReply(`Expected ${JSON.stringify(text)}`);
  }
  /** Takes the text if it comes next. */
  takeIf(text: string): boolean {
    const isNext = this.#text.startsWith(text, this.#place);
    if (isNext) this.#place += text.length;
    return isNext;
  }

  /** Takes one character of that kind. */
  take(kind: RegExp, name: string): string {
    const character = this.#text[this.#place];
    if (character === undefined || !kind.test(character)) throw new UnreadableReply(`Expected ${name}`);
    this.#place += 1;
    return character;
  }
  /** Takes all characters of that kind, such as `/\d/`; given a name for it, at least one. */
  takeWhile(kind: RegExp, name?: string): string {
    const start = this.#place;
    while (this.#place < this.#text.length && kind.test(this.#text[this.#place]!)) this.#place += 1;
    if (name !== undefined && this.#place === start) throw new UnreadableReply(`Expected ${name}`);
    return this.#text.slice(start, this.#place);
  }
  /** Takes what stands before that text, and drops the text. */
  takeUpTo(end: string): string {
    const place = this.#text.indexOf(end, this.#place);
    if (place < 0) throw new UnreadableReply(`Expected ${JSON.stringify(end)}`);
    const taken = this.#text.slice(this.#place, place);
    this.#place = place + end.length;
    return taken;
  }

  /** The first way, or from the same place the second. */
  takeEither<T>(first: () => T, second: () => T): T {
    const start = this.#place;
    try {
      return first();
    } catch (error) {
      if (!(error instanceof UnreadableReply)) throw error;
      this.#place = start;
      return second();
    }
  }
}
