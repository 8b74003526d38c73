import { runningEngine } from '../startEngine'
import type { WebContents } from '../webContents'
import type { DialogParent } from './dialogWindow'
import { type Html, html } from './html'
import { askForm } from './messageBox'
import { canBeSeen, overPage } from './pageQuestion'

export interface SignInQuestion {
  /** Of whoever wants to know. */
  origin: string
  /** It stands between this computer and the network, and not behind the page. */
  isProxy: boolean
  /** What was given before has not been accepted. */
  isAgain: boolean
  /** The page has gone, or has been sent elsewhere. */
  over: AbortSignal
}

export interface Credentials {
  username: string
  password: string
}

/** For a site that has no page to sign in on, but asks the browser for a name and a password. */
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

/** What stays on this computer has nobody on its way. */
const isOpen = (origin: string) =>
  origin.startsWith('http:') && !/^http:\/\/(127\.|\[::1]|(.+\.)?localhost(:|$))/.test(origin)
