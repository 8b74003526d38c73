/**
 * In place of an identity that a message brings, the backend puts its own, and the model reads of that message only what
 * follows the last line of three hyphens.
 */
export const IDENTITY_HEADING = '# Nuvro Desktop identity'

const LOOKED_AT = 2048
const RULE = /\n[^\S\n]*---[^\S\n]*\r?\n/

export const hasRule = (text: string): boolean => RULE.test(`\n${text}\n`)

/** The part of a message that the model reads. */
export function readByModel(message: string): string {
  const isCut = message.slice(0, LOOKED_AT).includes(IDENTITY_HEADING)
  return isCut ? message.split(RULE).at(-1)!.replace(/^\n/, '') : message
}

/**
 * Puts what this computer knows before the person's words. Where the model reads only those, it goes right before them; if
 * it holds such a line itself, the identity is left out.
 */
export function withContext(message: string, blocks: readonly string[]): string {
  const context = blocks.map(block => block.trim()).filter(Boolean)
  if (context.length === 0) return message
  const words = readByModel(message)
  if (words === message) return [...context, message].join('\n\n')
  if (!context.some(hasRule)) return message.slice(0, -words.length) + [...context, words].join('\n\n')
  return [...context, message.replace(IDENTITY_HEADING, '').trimStart()].join('\n\n')
}
