/** What a program printed, as one short line. */
export const compactCommandOutput = (output: unknown, longest = 500): string =>
  String(output ?? '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, longest)
