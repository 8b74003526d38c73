/** Tells the main process what the page calls itself. The browser passes that on only now and then. */
import { notify } from './notices'

export function followTitle(): void {
  let told = ''
  const observer = new MutationObserver(follow)
  observer.observe(document, { childList: true })

  function follow() {
    // The root and the head come one after the other while the page is read.
    if (document.documentElement) observer.observe(document.documentElement, { childList: true })
    if (document.head)
      observer.observe(document.head, { characterData: true, childList: true, subtree: true })
    if (!document.title || document.title === told) return
    told = document.title
    notify('title', told)
  }
}
