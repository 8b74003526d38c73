/** Text that can stand between the double quotes of an AppleScript string, cut to `longest` characters before. */
export function escapeAppleScriptString(value: unknown, longest = 240): string {
  const line = String(value ?? '')
    .replaceAll('\0', '')
    .replace(/[\r\n\u2028\u2029]+/g, ' ')
  return (longest > 0 ? line.slice(0, longest) : line).replace(/[\\"]/g, '\\$&')
}
