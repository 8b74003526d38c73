import { runningEngine } from '../startEngine'
import type { WebContents } from '../webContents'
import type { DialogParent } from './dialogWindow'
import { type Html, html } from './html'
import { askForm } from './messageBox'
import { canBeSeen, overPage } from './pageQuestion'

export interface SignInQuestion {
  /** The origin of the site or proxy that asks. */
  origin: string
  /** True if a proxy asks, which stands between this computer and the network, and not the site. */
  isProxy: boolean
  /** True if the previous name and password weren't accepted. */
  isAgain: boolean
  /** Aborted when the page has closed or has loaded another address. */
  over: AbortSignal
}

export interface Credentials {
  username: string
  password: string
}

/** Asks the person to sign in to a site that has no page for it, but asks the browser for a name and a password. */
export async function askForSignIn(
  page: WebContents,
  window: DialogParent,
  question: SignInQuestion,
): Promise<Credentials | undefined> {
  const title = new URL(question.origin).host
  if (canBeSeen(page, window)) page.emit('login')
  const answer = await overPage(page, window, question.over, async (parent, signal) =>
    askForm(await runningEngine(), parent, signInForm(title, question), { title, signal }),
  )
  if (!answer || answer.pressed === 'cancel') return
  const field = (name: string) => answer.fields.get(name) ?? ''
  return { username: field('username'), password: field('password') }
}

function signInForm(host: string, { origin, isProxy, isAgain }: SignInQuestion): Html {
  const heading = isProxy ? `The proxy ${host} of your network wants you to sign in` : `Sign in to ${host}`
  const notes = [
    isAgain && 'That name and password weren’t accepted. Try again.',
    isOpen(origin) && 'The connection isn’t encrypted: others on its way can read what you type.',
  ].filter(note => note !== false)
  return html`<form>
    <div class="text"><h1>${heading}</h1>${notes.map(note => html`<p>${note}</p>`)}</div>
    <div class="fields">
      <label for="username">Name</label>
      <input id="username" name="username" autocomplete="off" spellcheck="false" data-first>
      <label for="password">Password</label>
      <input id="password" name="password" type="password">
    </div>
    <footer>
      <button value="cancel">Cancel</button>
      <button value="sign in" class="default">Sign in</button>
    </footer>
  </form>`
}

/** Whether others can read what is sent to this address. Nobody can if it never leaves this computer. */
const isOpen = (origin: string) =>
  origin.startsWith('http:') && !/^http:\/\/(127\.|\[::1]|(.+\.)?localhost(:|$))/.test(origin)
