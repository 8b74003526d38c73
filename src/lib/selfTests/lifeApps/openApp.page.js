/** Opens the inbox or the calendar. The available ways depend on the window's sidebar. */
import { isPainted, navButton, press } from '../frame/screen.page.js'
import { buttonLabelled, enabled, one, turnSidebarToChats, waitFor } from '../frame/steps.page.js'

/** Returns the name of the way that worked. @param {string} slug */
export async function openLifeApp(slug) {
  turnSidebarToChats()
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

export const appsLauncher = () => one('[data-apps-launcher="true"]')

/** @template Found @param {() => Found} look */
export const soon = (look, withinMs = 15_000) => waitFor(look, 120, withinMs)

/** @param {() => HTMLElement | null} look @param {number} withinMs */
const pressSoon = async (look, withinMs) => press(await soon(look, withinMs))
