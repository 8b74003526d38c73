/** @import { BlankPage, Composition } from './composition' */
import {
  allVisible,
  isVisible,
  overflows,
  press,
  rectOf,
  taskSurface,
  teamButton,
  textOf,
  viewport,
  visibleButton,
} from '../frame/screen.page.js'
import {
  all,
  bodyText,
  buttonLabelled,
  one,
  oneLine,
  showChats,
  shows,
  sleep,
  waitFor,
} from '../frame/steps.page.js'

const CHAT_TITLE = 'Taste Validator Smoke'

/** @param {string} theme @returns {Promise<Composition | BlankPage>} */
export async function lookAround(theme) {
  if (theme === 'light' || theme === 'dark') await forceTheme(theme)
  const showsChat = () => one('textarea') !== null && shows(CHAT_TITLE)
  await waitFor(() => {
    showChats()
    return showsChat()
  })
  if (bodyText().length < 80) return { blankText: bodyText() }
  visibleWithText(CHAT_TITLE)?.click()
  await sleep(150)
  const isChatShown = showsChat()

  const brainButton = buttonLabelled('Open Nuvro Intelligence')
  const { brain, rail } = await openBrain(brainButton)
  const toTeam = teamButton()
  const { team, rects } = await openTeam(toTeam, rail)
  press(toTeam)
  await sleep(120)
  const tasks = await openTasks()

  return {
    isChatShown,
    hasNavigation: Boolean(brainButton && toTeam && visibleButton(/^Tasks$/i)),
    viewport: viewport(),
    brain,
    team,
    rects,
    tasks,
    clusterRect: boxAround([brainButton, toTeam, one('select[title="Engine"]')?.parentElement]),
    overflowingButtons: allVisible('button')
      .filter(button => textOf(button) && overflows(button))
      .map(button => textOf(button).slice(0, 60)),
  }
}

/** @param {string} theme */
async function forceTheme(theme) {
  localStorage.setItem('tarquen:theme-preference:v1', theme)
  const root = document.documentElement
  root.classList.toggle('dark', theme === 'dark')
  root.style.colorScheme = theme
  root.dataset.theme = theme
  await sleep(100)
}

/** @param {HTMLElement | null} button */
async function openBrain(button) {
  press(button)
  await sleep(300)
  await waitFor(() => /Project brain|Score check/i.test(bodyText()), 150)
  const dial = one('[aria-label^="Project brain score"], [aria-label^="Nuvro setup score"]')
  const label = visibleWithText('Project brain')
  /** @param {string} tag */
  const around = tag => label?.closest(tag) ?? dial?.closest(tag)
  const rail = around('aside')
  const brain = {
    text: bodyText(),
    rect: rectOf(around('section') ?? rail),
    hasDial: dial !== null,
    formula: disclosure('Why this score'),
    manualContext: disclosure('Manual context'),
  }
  return { brain, rail }
}

/** @param {HTMLElement | null} button @param {Element | null | undefined} rail */
async function openTeam(button, rail) {
  press(button)
  await sleep(250)
  const members = await waitFor(() => one('[data-team-hub-members]'), 150)
  // The members are read from the disk after their screen has appeared.
  await waitFor(() => !members?.querySelector('[aria-busy="true"]'), 150)
  const screen = one('[data-team-hub-responsive-layout]') ?? members ?? visibleWithText('Members')
  const voice = one('.tarquen-voice-control[data-vc-part="root"]') ?? one('.tarquen-voice-control')
  const launcher = voice && (one('[data-vc-part="launcher"]', voice) ?? one('.vc-launcher', voice) ?? voice)
  const sidebar = allVisible('aside').find(aside => {
    const { left, width } = aside.getBoundingClientRect()
    return left <= 4 && width >= 220
  })
  return {
    team: {
      text: bodyText(),
      hasTable: one('[data-team-hub-sim-table]') !== null,
      teamZ: stackingLevel(screen),
      voiceZ: stackingLevel(voice),
    },
    rects: {
      sidebarRect: rectOf(sidebar),
      railRect: rectOf(rail),
      teamRect: rectOf(screen),
      voiceRect: rectOf(launcher),
    },
  }
}

async function openTasks() {
  const clicked = press(visibleButton(/^Tasks$/i))
  const surface = await waitFor(taskSurface, 150)
  return {
    text: bodyText(),
    clicked,
    mode: surface?.dataset.taskSurfaceMode ?? null,
    laneIds: allVisible('[data-task-lane-group]').flatMap(lane => lane.dataset.taskLaneGroup || []),
    showsControls: allVisible('[data-task-operate-controls]').length > 0,
  }
}

/** Compares an element's whole text and its direct text, ignoring upper and lower case. @param {string} wanted */
function visibleWithText(wanted) {
  return all('body *').find(element => {
    const pieces = [...element.childNodes].flatMap(node => (node instanceof Text ? node.data : []))
    const texts = [oneLine(pieces.join(' ')), textOf(element)]
    return texts.some(text => text.toLowerCase() === wanted.toLowerCase()) && isVisible(element)
  })
}

/** @param {string} summary @returns {Composition['brain']['formula']} */
function disclosure(summary) {
  const details = all('details').find(each => textOf(one('summary', each)).includes(summary))
  if (!details) return 'absent'
  return details.hasAttribute('open') ? 'open' : 'closed'
}

/** @param {Element | null | undefined} element @returns {number} */
function stackingLevel(element) {
  if (!element || element === document.body) return 0
  return Math.max(Number(getComputedStyle(element).zIndex) || 0, stackingLevel(element.parentElement))
}

/** @param {(Element | null | undefined)[]} elements */
function boxAround(elements) {
  const boxes = elements.flatMap(element => rectOf(element) ?? [])
  if (boxes.length === 0) return null
  const left = Math.min(...boxes.map(box => box.left))
  const right = Math.max(...boxes.map(box => box.right))
  const top = Math.min(...boxes.map(box => box.top))
  const bottom = Math.max(...boxes.map(box => box.bottom))
  return { left, right, top, bottom, width: right - left }
}
