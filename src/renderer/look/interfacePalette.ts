/**
 * Applies the application's look to the page: the general one, or that of the shown chat's engine. If a look fixes
 * light or dark, that applies while it lasts; the person's own choice stays saved and returns.
 */
import {
  type EngineFamily,
  engineFamily,
  interfacePayload,
  normalizeInterface,
  resolveInterface,
} from '../../lib/look'
import type { InterfaceCss, InterfacePayload } from '../../types'
import { windowStorage } from '../windowStorage'
import { createInlineLayer } from './inlineLayer'
import { applyThemePreference, THEME_APPLIED } from './theme'

/** The last look other than the default one, so that a new page has it before the main process answers. */
const CACHE_KEY = 'tarquen:interface:v1'
const TRANSITION_MS = 350

const page = document.documentElement
const show = createInlineLayer(page)

let current: InterfacePayload | undefined
let family: EngineFamily | '' = ''
let isApplying = false
let isPinned = false
let transition: number | undefined

export function applyInterfacePayload(
  payload: InterfacePayload,
  engineId: string = family,
  animate = true,
): void {
  const wasStyled =
    current !== undefined && (isStyled(current.base) || Object.keys(current.engines).length > 0)
  current = payload
  family = engineFamily(engineId)
  const look = payload.engines[family] ?? payload.base

  isApplying = true
  try {
    if (animate && (wasStyled || isStyled(look))) fadeColors()
    if (look.theme) applyThemePreference(look.theme === 'coffee' ? 'dark' : 'light')
    else if (isPinned) applyThemePreference()
    isPinned = look.theme !== null

    const isLight = !page.classList.contains('dark')
    show({ vars: (isLight && look.lightVars) || look.vars, attrs: look.attrs })
  } finally {
    isApplying = false
  }

  if (payload.canReset) windowStorage.write(CACHE_KEY, JSON.stringify({ spec: payload.spec, family }))
  else windowStorage.remove(CACHE_KEY)
}

export function restoreCachedInterface(): void {
  const cached = windowStorage.read(CACHE_KEY)
  if (cached === null) return
  try {
    const { spec, family } = JSON.parse(cached)
    const look = normalizeInterface(spec).spec
    applyInterfacePayload(interfacePayload(look, { canUndo: false, rejected: [] }), String(family), false)
  } catch {
    windowStorage.remove(CACHE_KEY)
  }
}

/** Shows the look for chats on this engine, and follows its changes. Returns the function that stops this. */
export function followInterface(engineId: string): () => void {
  let isFollowing = true
  const apply = (payload: InterfacePayload, animate: boolean) => {
    if (isFollowing) applyInterfacePayload(payload, engineId, animate)
  }
  if (current) apply(current, false)
  const stopListening = window.tarquen?.onInterfaceChanged(payload => apply(payload, true))
  window.tarquen?.interfaceGet().then(
    payload => apply(payload, false),
    // If this fails, the page keeps its look.
    () => {},
  )
  return () => {
    isFollowing = false
    stopListening?.()
  }
}

/** The name that the person or an agent gave to the current look. */
export const interfaceDisplayName = ({ spec }: InterfacePayload): string =>
  resolveInterface(spec, family).name || 'Default'

// After a change between light and dark, a look without a theme needs other variables, and one with a theme restores
// it.
window.addEventListener(THEME_APPLIED, () => {
  if (!isApplying && current) applyInterfacePayload(current, family, false)
})

const isStyled = ({ theme, vars, attrs }: InterfaceCss) =>
  theme !== null || Object.keys(vars).length > 0 || Object.keys(attrs).length > 0

function fadeColors(): void {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
  page.classList.add('interface-changing')
  clearTimeout(transition)
  transition = window.setTimeout(() => page.classList.remove('interface-changing'), TRANSITION_MS)
}
