/** A guess at the letters of a file whose encoding nobody tells, good enough to read by. It is never to be written back. */
export function legibleText(bytes: Uint8Array): string {
  const text = new TextDecoder().decode(bytes)
  const special = text.replace(/\p{ASCII}+/gu, '')
  const whole = special.replaceAll('\ufffd', '')
  // Also a file in UTF-8 can have a letter that was cut in two.
  const isBroken = special.length - whole.length > whole.length
  // In UTF-16 each plain letter has an empty byte; UTF-8 may hold a few.
  if (bytes.includes(0) && (isBroken || /^(\0[^\0]|[^\0]\0){2}/.test(text))) {
    const isHighByteFirst = bytes[0] === 0 || bytes[0] === 0xfe
    return new TextDecoder(isHighByteFirst ? 'utf-16be' : 'utf-16le').decode(bytes)
  }
  if (!isBroken) return text
  // As a spreadsheet's plain CSV on Windows. Unless it streams, Node.js loses the curly quotes and the euro sign.
  return new TextDecoder('windows-1252').decode(bytes, { stream: true })
}
