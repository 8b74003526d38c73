/** Puts in front of a message which document is open beside the chat, for an engine that can work on files here. */
export function withOpenDocContext(message: string, path: string): string {
  const openDoc = path.trim()
  if (!openDoc) return message
  return `<system-reminder>The user has "${openDoc}" open in the markdown editor beside this chat. You can read and edit this file directly with your file tools.</system-reminder>\n\n${message}`
}
