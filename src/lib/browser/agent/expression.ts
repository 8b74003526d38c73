/**
 * What has to be seen of an agent's expression before the browser runs it. That it only reads is the browser's part; this
 * closes the two ways around that.
 */
import { Script } from 'node:vm'

/** Throws the sentence for the agent. */
export function checkExpression(text: string): void {
  // One that closes our bracket would get out of the function around it. No text closes both kinds.
  for (const [open, close] of ['()', '[]']) new Script(`${open}${text}\n${close}`)
  if (/(?:local|session)Storage/i.test(text))
    throw new Error('A site keeps its sign-in there. Read what the page shows.')
  // What an async function answers may run code later, when nothing holds it back any more.
  if (/\basync\b/.test(text)) throw new Error('Async code can’t run here. Read what the page shows now.')
}

/**
 * Whether it does no more than name a value, such as `shop.cart[0]['unit price']`. Only that is read among the page's own
 * variables: any call there could set off an async function of the page.
 */
export const isPropertyPath = (text: string): boolean =>
  /^[\w$]+(?:\??\.[\w$]+|\[(?:\d+|'[\w $-]+'|"[\w $-]+")\])*$/.test(text)
