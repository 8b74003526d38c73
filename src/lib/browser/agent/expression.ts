/**
 * Checks an agent's expression before the browser runs it. The browser makes sure that it only reads; this closes the
 * two ways around that.
 */
import { Script } from 'node:vm'

/** Throws the sentence for the agent. */
export function checkExpression(text: string): void {
  // An expression that closes our bracket would leave the function around it. No text closes both kinds.
  for (const [open, close] of ['()', '[]']) new Script(`${open}${text}\n${close}`)
  if (/(?:local|session)Storage/i.test(text))
    throw new Error('A site keeps its sign-in there. Read what the page shows.')
  // The result of an async function may run code later, when nothing stops it any more.
  if (/\basync\b/.test(text)) throw new Error('Async code can’t run here. Read what the page shows now.')
}

/**
 * Whether the text only names a value, such as `shop.cart[0]['unit price']`. Only such a path may read the page's own
 * variables: a call there could start an async function of the page.
 */
export const isPropertyPath = (text: string): boolean =>
  /^[\w$]+(?:\??\.[\w$]+|\[(?:\d+|'[\w $-]+'|"[\w $-]+")\])*$/.test(text)
