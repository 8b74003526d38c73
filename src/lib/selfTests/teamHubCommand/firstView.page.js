/** The hub after opening: one column in a narrow window, the members first, and the machinery collapsed. */
import { pageWidths, rectOf, shownText, viewport } from '../frame/screen.page.js'
import { all, gate, one } from '../frame/steps.page.js'
import { hasAll, isFolded, marked, markOf } from '../frame/teamHub.page.js'
import { CHANNEL, holdsAll, LOCAL, OWNER, showsAll } from './hub.page.js'

const TOLERANCE_PX = 2
const READINESS =
  /Ready|Working|Blocked|Needs you|Done|Waiting|Loop running|Always-on|Paused for judgment|Validated/

export async function checkFirstView() {
  const responsiveLayoutOk = await gate(fitsWindow, 'Team responsive layout did not collapse cleanly', {
    details: measureLayout,
  })
  const loopReadinessOk = await gate(showsReadiness, 'Team loop readiness did not render')
  const isCalm = await gate(
    showsRosterFirst,
    'Team roster-first surface did not render with backstage closed',
  )
  const operatingBriefOk = await gate(
    showsOperatingBrief,
    'Team operating brief did not render without the hidden company-shape panel',
  )
  return {
    responsiveLayoutOk,
    loopReadinessOk,
    surfaces: {
      membersSurfaceOk: isCalm,
      taskChatsSurfaceOk: isCalm,
      operatingBriefOk,
      backstageHiddenOk: isCalm,
      validatedWorkHiddenOk: isCalm,
    },
  }
}

export const checkMemberCards = async () => ({
  perfectMemberCardOk: await gate(showsContract, 'Team perfect member card did not render'),
  memberFallbackOk: await gate(
    () =>
      all(LOCAL).some(member => (shownText(member) || markOf(member, 'member-label')).includes(OWNER.name)),
    'Team backend fallback member did not render',
  ),
})

function measureLayout() {
  const layout = one(marked('responsive-layout'))
  return {
    viewport: viewport(),
    documentWidth: pageWidths().documentWidth,
    columns: layout ? getComputedStyle(layout).gridTemplateColumns : '',
    order: { main: rectOf(layout?.querySelector('main')), aside: rectOf(layout?.querySelector('aside')) },
  }
}

function fitsWindow() {
  const { documentWidth, columns, order } = measureLayout()
  const { main, aside } = order
  const isStacked =
    columns.split(' ').length <= 1 && (!main || !aside || main.bottom <= aside.top + TOLERANCE_PX)
  return (
    hasAll(marked('responsive-layout')) &&
    documentWidth <= innerWidth + TOLERANCE_PX &&
    (innerWidth >= 1280 || isStacked)
  )
}

const showsReadiness = () =>
  hasAll(marked('loop-readiness')) || hasAll(marked('sim-row') + marked('sim-state')) || showsAll(READINESS)

const showsRosterFirst = () =>
  hasAll(CHANNEL, ...['members', 'sim-table', 'member-search', 'task-chats'].map(name => marked(name))) &&
  ['more', 'backstage', 'validated-work'].every(name => isFolded(one(marked(name)))) &&
  showsAll('Members', 'Tuskel', 'More')

const showsOperatingBrief = () =>
  !one(marked('company-shape-status')) &&
  ((hasAll(CHANNEL) && isFolded(one(marked('more')))) ||
    holdsAll(
      shownText(one(marked('orchestrator-queue'))),
      'Orchestrator Queue',
      /Voice, Dozadur Irerod, missions, and task proof roll up here|Tell Commander what to move/i,
    ))

function showsContract() {
  const card = shownText(one(marked('perfect-member-card') + LOCAL)).toLowerCase()
  const row = one(marked('sim-row') + marked('sim-state') + LOCAL)
  return (
    holdsAll(card, 'mission', 'goal', 'now', 'next', 'proof', 'taste') ||
    ['sim-goal', 'sim-now', 'sim-proof', 'sim-wake'].every(name => markOf(row, name))
  )
}
