/**
 * Whether a person can use the composer's voice button and the engine picker beside it. Its source text is run in the
 * page, so it uses nothing from around it.
 */
export async function inspectVoiceComposerLayout({ timeoutMs = 30_000 } = {}) {
  const schema = 'composer-voice-layout-v1'
  const pause = () => new Promise(resolve => setTimeout(resolve, 100))

  async function findButtons() {
    const deadline = Date.now() + timeoutMs
    do {
      const voice = document.querySelector('button[data-voice-mode-button]')
      const picker = voice?.parentElement?.querySelector('button[aria-expanded]')
      if (voice && picker instanceof HTMLButtonElement) return { voice, picker }
      await pause()
    } while (Date.now() < deadline)
  }
  const found = await findButtons()
  if (!found) return { schema, ok: false, error: 'Missing composer voice button or engine picker' }
  const { voice, picker } = found

  /** @param {Element} element */
  function boxOf(element) {
    const { left, right, top, bottom, width, height } = element.getBoundingClientRect()
    return { left, right, top, bottom, width, height }
  }
  /** @param {Element} element */
  function isVisible(element) {
    const { left, right, top, bottom, width, height } = boxOf(element)
    const fits = left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight
    const isDrawn = element.checkVisibility({ checkOpacity: true, checkVisibilityCSS: true })
    return width >= 24 && height >= 24 && fits && isDrawn
  }
  /** @param {Element} element */
  function isReachable(element) {
    const { left, top, width, height } = boxOf(element)
    return (
      isVisible(element) && element.contains(document.elementFromPoint(left + width / 2, top + height / 2))
    )
  }
  /** @param {Element} element */
  const isEnabled = element => !element.matches(':disabled, [aria-disabled=true]')

  /** A menu takes a moment to open and close, longer on a busy machine. @param {() => boolean} holds */
  async function comesTrue(holds) {
    for (let looks = 0; looks < 50 && !holds(); looks++) await pause()
    return holds()
  }
  /** Menus open when the pointer goes down. @param {'true' | 'false'} expanded What the picker should say then. */
  function pressPicker(expanded) {
    picker.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, cancelable: true }))
    picker.click()
    return comesTrue(() => picker.getAttribute('aria-expanded') === expanded)
  }
  function offersOption() {
    // The menu lies at the end of the document; its button names it.
    const menu = document.getElementById(picker.getAttribute('aria-controls') ?? '') ?? picker.parentElement
    return [...(menu?.querySelectorAll('button, [role^=menuitem]') ?? [])].some(
      option => option !== picker && isEnabled(option) && isReachable(option),
    )
  }
  async function opensAndCloses() {
    if (!(await pressPicker('true'))) return false
    const hasOption = await comesTrue(offersOption)
    return (await pressPicker('false')) && hasOption
  }

  const [voiceRect, engineRect] = [boxOf(voice), boxOf(picker)]
  const composer = voice.closest(':has(textarea)')
  const gap = voiceRect.left - engineRect.right
  const rise = (voiceRect.top + voiceRect.bottom - engineRect.top - engineRect.bottom) / 2
  const engineOverlap =
    gap < 0 &&
    voiceRect.right > engineRect.left &&
    voiceRect.top < engineRect.bottom &&
    voiceRect.bottom > engineRect.top
  const engineReachable = isReachable(picker) && !picker.disabled
  const wanted = {
    inComposer: composer !== null && composer !== document.body && composer.contains(picker),
    voiceVisible: isVisible(voice),
    voiceEnabled: isEnabled(voice),
    voiceAccessible: voice.getAttribute('aria-label') === 'Talk to Nuvro',
    voiceReachable: isReachable(voice),
    engineAdjacent: gap >= 0 && gap <= 20 && Math.abs(rise) <= 12,
    engineReachable,
    engineSelectable: engineReachable && (await opensAndCloses()),
  }
  return {
    schema,
    ok: !engineOverlap && Object.values(wanted).every(Boolean),
    ...wanted,
    engineOverlap,
    viewport: { width: innerWidth, height: innerHeight },
    voiceRect,
    engineRect,
  }
}
