/** An integer as people and addresses write it: an optional sign, digits only, within 32 bits. */
export function parseDecimalInt(text: string): number | undefined {
  if (!/^[+-]?\d+$/.test(text)) return undefined;
  const value = Number(text);
  return (value | 0) === value ? value | 0 : undefined;
}
