/** The ways into the inbox and the calendar. Which of them a window offers depends on its sidebar. */
import { isPainted, press } from '../frame/screen.page.js'
import { all, buttonLabelled, enabled, one, oneLine, waitFor } from '../frame/steps.page.js'

/** Answers the name of the way that worked. @param {string} slug */
export async function openLifeApp(slug) {
  one('[data-sidebar-mode="chats"][aria-selected="false"]')?.click()
  await soon(() => navButton('apps') || navButton(slug), 5000)
  if (navButton(slug)) return (await pressSoon(() => enabled(navButton(slug)), 20_000)) && 'sidebar-nav'
  if (press(navButton('apps')) && (await pressSoon(() => navButton(slug), 8000))) return 'apps-group'

  const pressCard = () => pressSoon(() => one(`[data-app-card="${slug}"]`), 10_000)
  if (isPainted(appsLauncher())) return press(appsLauncher()) && (await pressCard()) && 'apps-launcher'
  return (
    press(buttonLabelled('Open profile menu')) &&
    (await pressSoon(() => one('[data-profile-menu-item="Apps"]'), 8000)) &&
    (await pressCard()) &&
    'profile-menu'
  )
}

/** @param {string} key */
export const navButton = key => one(`button[data-sidebar-nav="${key}"]`)

export const appsLauncher = () => one('[data-apps-launcher="true"]')

/** @template Found @param {() => Found} look */
export const soon = (look, withinMs = 15_000) => waitFor(look, 120, withinMs)

/** @param {string} selector @param {ParentNode} root */
export const painted = (selector, root = document) => all(selector, root).filter(isPainted)

/** @param {HTMLElement | null | undefined} element */
export const shownText = element => oneLine(element?.innerText)

/** @param {() => HTMLElement | null} look @param {number} withinMs */
const pressSoon = async (look, withinMs) => press(await soon(look, withinMs))
