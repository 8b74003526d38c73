/**
 * The window in which a saved password is used. Its page shares the tab's cookies, so the tab is signed in afterwards;
 * but it is no tab, so no agent can read it or the password.
 */
import type { BrowserWindow, WebContents } from '../../../../shell'
import { codeOf } from '../../base/errors'
import { httpsOrigin } from '../address'
import { openStripWindow } from '../stripWindow'
import type { PasswordShell } from './passwordShell'
import type { PasswordVault } from './passwordVault'
import { createSavedPasswordOffer, PRIVATE_WORLD } from './savedPasswordOffer'

const STRIP_HEIGHT = 48
const TITLE = 'Sign in'
/** So that the menu opens below its button. */
const MENU_FROM_RIGHT = 280

export function createPrivateSignIn(shell: PasswordShell, vault: PasswordVault) {
  const { dialog, Menu, systemPreferences } = shell
  const openOver = new WeakMap<BrowserWindow, BrowserWindow>()
  const privatePages = new WeakSet<object>()

  const tell = async (window: BrowserWindow, message: string): Promise<void> => {
    // If the window closes meanwhile, the notice closes with it.
    if (!window.isDestroyed())
      await dialog.showMessageBox(window, { message, buttons: ['OK'] }).catch(() => {})
  }

  async function unlock(window: BrowserWindow, origin: string): Promise<boolean> {
    if (await systemPreferences.canPromptTouchID())
      try {
        await systemPreferences.promptTouchID(`use a saved password for ${origin}`)
        return true
      } catch (refusal) {
        if (codeOf(refusal) !== 'unasked') return false
      }
    const { response } = await dialog.showMessageBox(window, {
      message: `Use a saved account for ${origin}?`,
      buttons: ['Cancel', 'Choose account'],
      defaultId: 0,
      cancelId: 0,
    })
    return response === 1
  }

  async function openPrivateSignIn(parent: BrowserWindow, tab: WebContents): Promise<void> {
    const startAddress = tab.getURL()
    if (!httpsOrigin(startAddress)) throw new Error('Open an HTTPS site to sign in.')
    let isDone = false

    const { window, site, showStrip, setText } = openStripWindow(shell, {
      window: {
        parent,
        modal: true,
        title: TITLE,
        width: 900,
        height: 720,
        minWidth: 500,
        minHeight: 350,
        webPreferences: { partition: 'nuvro-private-sign-in-controls' },
      },
      stripHeight: STRIP_HEIGHT,
      site: { session: tab.session },
      onPress: {
        fill: () => offerSavedPassword(),
        done() {
          isDone = true
          window.close()
        },
      },
    })
    privatePages.add(window.webContents).add(site)
    openOver.set(parent, window)
    window.on('closed', () => {
      openOver.delete(parent)
      if (isDone && !tab.isDestroyed() && tab.getURL() === startAddress) tab.reload()
    })

    const offerSavedPassword = createSavedPasswordOffer({
      site,
      vault,
      unlock: origin => unlock(window, origin),
      notice: message => tell(window, message),
      showMenu: (label, items) =>
        Menu.buildFromTemplate([{ label, enabled: false }, { type: 'separator' }, ...items]).popup({
          window,
          x: window.getContentSize()[0] - MENU_FROM_RIGHT,
          y: STRIP_HEIGHT,
        }),
    })
    const showOrigin = () => setText(httpsOrigin(site.getURL()) || TITLE)
    site.on('did-navigate', showOrigin).on('did-navigate-in-page', showOrigin)
    keepHonest(site)
    // A site may tie a sign-in to the browser that made it.
    site.setUserAgent(tab.getUserAgent())

    await showStrip({
      text: TITLE,
      buttons: [
        { id: 'fill', label: 'Use saved password', look: 'primary' },
        { id: 'done', label: 'Done' },
      ],
    })
    if (window.isDestroyed()) return
    site.loadURL(startAddress).then(
      () => site.focus(),
      () => tell(window, 'Could not open this sign-in page.'),
    )
  }

  return {
    ownsPrivateSignInContents: (page: object): boolean => privatePages.has(page),

    async signIn(parent: BrowserWindow, tab: WebContents | null | undefined): Promise<void> {
      if (!openOver.has(parent)) {
        if (!tab || tab.isDestroyed() || !httpsOrigin(tab.getURL())) return
        if (!(await vault.exists()))
          return tell(parent, 'Import your Chrome passwords from a new Nuvro tab first.')
        if (!(await vault.available()))
          return tell(parent, 'Unlock your system keyring to use your imported passwords.')
        if (parent.isDestroyed() || tab.isDestroyed()) return
        if (!openOver.has(parent)) return openPrivateSignIn(parent, tab)
      }
      openOver.get(parent)?.focus()
    },
  }
}

/** The site stays on https, and can't cover the strip that names it. */
function keepHonest(site: WebContents): void {
  const onlyHttps = (event: { preventDefault(): void }, url: string) =>
    httpsOrigin(url) || event.preventDefault()
  site.on('will-navigate', onlyHttps).on('will-redirect', onlyHttps)
  site.on('enter-html-full-screen', () =>
    site
      .executeJavaScriptInIsolatedWorld(PRIVATE_WORLD, [{ code: 'document.exitFullscreen()' }])
      .catch(() => {}),
  )
}
