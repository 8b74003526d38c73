/**
 * Runs in a cloud project's board tab before the hosted site's own scripts, and gives them no access to anything. The
 * project determines the computer that stores the board, so the site's own pickers are disabled.
 */
import type { PageStart } from '../../../../shell/page/start'
import { COMPUTER_ARGUMENT, SITE_ARGUMENT } from '../../../lib/apps/whiteboard/hosted/pageArguments'

const PICKERS = '#folder, #connect-pick'

const { argv }: PageStart = pageStart
const argument = (name: string) => argv.find(word => word.startsWith(name))?.slice(name.length)
const encoded = argument(COMPUTER_ARGUMENT)
const { origin, pathname, search } = location

if (encoded && window === window.top && origin === argument(SITE_ARGUMENT) && pathname === '/' && !search) {
  const computer: { name: string } = JSON.parse(decodeURIComponent(encoded))
  localStorage.setItem('pindrell-computer', JSON.stringify(computer))
  document.addEventListener('click', stopPicking, { capture: true })
  document.addEventListener('DOMContentLoaded', () => lockPickers(computer.name), { once: true })
}

function stopPicking(event: Event): void {
  if (!(event.target instanceof Element) || !event.target.closest(`${PICKERS}, .pd-menu`)) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

function lockPickers(computerName: string): void {
  for (const picker of document.querySelectorAll<HTMLButtonElement>(PICKERS)) {
    picker.disabled = true
    picker.title = `This board saves to ${computerName}`
  }
}
