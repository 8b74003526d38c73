import {
  allPainted,
  isPainted,
  pageWidths,
  press,
  shownText,
  teamButton,
  viewport,
} from '../frame/screen.page.js'
import { all, bodyText, enabled, one, sleep, waitFor } from '../frame/steps.page.js'
import {
  actorSlug,
  deskThreadId,
  hasAll,
  listedProjects,
  marked,
  markOf,
  memberOfThread,
} from '../frame/teamHub.page.js'
import { surveyChannel, surveyControls, surveyRoster } from './survey.page.js'

const POLL_MS = 120
const PATIENCE_MS = 20_000
const EXCERPT_LENGTH = 1800
const LAYOUT = marked('responsive-layout', 'true')
const RESPONSE = /Waking|Running|Reading mission|Already awake|keeps improving|watch the chat/i

/** @param {string} projectPath @param {import('./survey.page.js').Expected} expected */
export async function visitHub(projectPath, expected) {
  await sleep(2500)
  if (!(await openHub())) return failedVisit('Team surface did not open')
  if (!(await waitFor(() => all(marked('sim-row')).length >= 10, POLL_MS, PATIENCE_MS)))
    return failedVisit('Team roster did not load 10+ rows')
  const member = await pressFirstMember(projectPath)

  const layout = one(LAYOUT) ?? document.body
  return {
    ok: true,
    ...surveyRoster(),
    ...surveyControls(layout),
    ...surveyChannel(layout, expected),
    roomActivityCount: all(marked('member-room-activity-item')).length,
    ...member,
    bodyExcerpt: shownText(layout).slice(0, EXCERPT_LENGTH),
    viewport: viewport(),
    documentWidth: pageWidths().documentWidth,
  }
}

/** @param {string} error */
const failedVisit = error => ({ ok: false, error, bodyExcerpt: bodyText().slice(0, EXCERPT_LENGTH) })

async function openHub() {
  const isReady = () => typeof window.tarquen?.listProjects === 'function'
  const isOpen = () => hasAll(LAYOUT, marked('members', 'true'), marked('sim-table', 'true'))
  const button = await waitFor(() => (isReady() ? enabled(teamButton()) : null), POLL_MS, PATIENCE_MS)
  return press(button) && waitFor(isOpen, POLL_MS, PATIENCE_MS)
}

/** @param {string} projectPath */
async function pressFirstMember(projectPath) {
  const rows = allPainted(marked('sim-row'))
  const first = rows.find(row => markOf(row, 'member-source') === 'local') ?? rows[0]
  const actorId = markOf(first, 'sim-row')
  const slug = actorSlug(actorId)
  const stateBefore = markOf(first, 'member-primary-state')
  const row = () => one(marked('sim-row', actorId)) ?? first
  const workbench = () => one(marked('member-workbench', actorId))
  const hasResponded = () => {
    const state = markOf(row(), 'member-primary-state')
    return state !== stateBefore || /Alive|Starting/.test(state) || RESPONSE.test(shownText(row()))
  }

  const isPressed = Boolean(first && press(one(marked('member-primary-action'), first)))
  if (isPressed) await waitFor(hasResponded, POLL_MS, 10_000)
  const showsDesk = isPressed && (isPainted(workbench()) || allPainted(marked('member-desk-chat')).length > 0)
  const hasDesk = isPressed && (await hasDeskThread(projectPath, slug))
  const closest = workbench() ?? one(marked('member-desk-chat')) ?? row()
  return {
    memberActivitySlug: slug,
    memberClickWorkbenchOk: showsDesk,
    memberClickThreadOk: hasDesk,
    memberClickStartedWork: (showsDesk || hasDesk) && hasResponded(),
    memberActivityBodyExcerpt: shownText(closest).slice(0, 1000),
  }
}

/** @param {string} projectPath @param {string} slug */
async function hasDeskThread(projectPath, slug) {
  const projects = await listedProjects()
  const id = (projects.find(({ path }) => path === projectPath) ?? projects[0])?.id
  return Boolean(id && slug && (await memberOfThread(id, deskThreadId(id, slug))) === slug)
}
