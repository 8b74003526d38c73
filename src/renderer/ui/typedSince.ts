/** What is left in a field whose text has been sent: whoever went on typing meanwhile keeps that. */
export const typedSince = (sent: string, now: string): string =>
  now.startsWith(sent) ? now.slice(sent.length).trimStart() : now
