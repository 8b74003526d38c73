/**
 * What a press of "Use saved password" does: confirm, choose an account, fill. If the page navigates meanwhile, it gets
 * nothing.
 */
import type { WebContents } from '../../../../shell'
import { inReadingOrder } from '../../base/text/plainText'
import { httpsOrigin } from '../address'
import { fillScript } from './fillSignInForm'
import type { PasswordVault } from './passwordVault'

/** Where our scripts run, out of reach of the site's. */
export const PRIVATE_WORLD = 1001

export interface OfferNeeds {
  site: Pick<WebContents, 'on' | 'getURL' | 'isLoading' | 'isDestroyed' | 'executeJavaScriptInIsolatedWorld'>
  vault: Pick<PasswordVault, 'accounts'>
  unlock(origin: string): Promise<boolean>
  showMenu(heading: string, items: { label: string; click(): unknown }[]): void
  notice(message: string): unknown
}

export function createSavedPasswordOffer({ site, vault, unlock, showMenu, notice }: OfferNeeds) {
  let revision = 0
  let isBusy = false
  site.on('did-start-navigation', () => revision++)

  async function offer(origin: string): Promise<unknown> {
    const askedAt = revision
    const isCurrent = () =>
      !site.isDestroyed() && revision === askedAt && httpsOrigin(site.getURL()) === origin

    async function fill(username: string): Promise<void> {
      if (!isCurrent()) return
      const password = (await vault.accounts(origin)).get(username)
      if (password === undefined || !isCurrent()) return
      const code = fillScript(origin, username, password)
      const filled = await site.executeJavaScriptInIsolatedWorld(PRIVATE_WORLD, [{ code }])
      if (!filled && isCurrent()) notice(`Open the sign-in form for ${origin} and try again.`)
    }

    if (!(await unlock(origin)) || !isCurrent()) return
    const usernames = [...(await vault.accounts(origin)).keys()]
    if (!isCurrent()) return
    if (usernames.length === 0) return notice(`No imported password matches ${origin}.`)
    showMenu(
      origin,
      usernames.map(username => ({
        label: menuLabel(username),
        click: () => fill(username).catch(() => notice('Could not fill this account. Try again.')),
      })),
    )
  }

  return async function offerSavedPassword(): Promise<void> {
    const origin = httpsOrigin(site.getURL())
    if (isBusy || !origin || site.isDestroyed() || site.isLoading()) return
    isBusy = true
    await offer(origin).catch(() => notice('Could not use this saved password. Try again.'))
    isBusy = false
  }
}

/** Text that changes its direction could make one name look like another. */
const menuLabel = (username: string): string =>
  inReadingOrder(username)
    .replace(/\p{Cc}/gu, ' ')
    .replaceAll('&', '&&') || 'Saved password'
