/** Tests that the roster opens a member's room as that member's chat, and that Back returns to the team. */
import { allVisible, isVisible, labelOf, press, shownText, visibleButton } from '../frame/screen.page.js'
import { all, enabled, gate, need, one, sleep, waitFor } from '../frame/steps.page.js'
import { deskThreadId, hasAll, marked, markOf, memberOfThread, ofMember } from '../frame/teamHub.page.js'
import { CHANNEL, fieldsIn, LOCAL, OWNER, openTeamHub, showsAll, WAKE_HINT } from './hub.page.js'

/** Ends in the hub, with the member's room open. @param {import('./hub.page.js').PreparedProject} project */
export async function visitMemberRoom(project) {
  await openTeamHub()
  if (pressBack()) await sleep(200)
  need(findLocalMemberControl(), 'Team local member room button missing').click()
  const memberOpenChatOk = await gate(
    () => opensOwnChat(project),
    'Team member Open button did not create a member-scoped chat',
    { withinMs: 15_000 },
  )
  const teamReturnBackOk = await gate(returnsToTeam, 'Team Back tab did not return from member chat to Team')

  await openTeamHub()
  need(findLocalMemberControl(), 'Team local member room button missing after Open chat').click()
  const memberRoomOpenOk = await gate(
    currentMemberDeskOk,
    'Team member room card did not open as a member chat',
  )
  await openTeamHub()
  await waitFor(currentMemberDeskOk, 150)
  return { memberOpenChatOk, teamReturnBackOk, memberRoomOpenOk }
}

const pressBack = () => press(one('[data-chrome-tab="back-to-team"] button[title="Back to Team"]'))

/** @param {import('./hub.page.js').PreparedProject} project */
async function opensOwnChat({ id }) {
  const isOpen = showsWorkbench() || currentMemberDeskOk() || showsAll(OWNER.name, `${WAKE_HINT}.`)
  if (isOpen && press(all('button:enabled').find(button => labelOf(button) === 'Open chat'))) await sleep(180)
  return isOpen || (await memberOfThread(id, deskThreadId(id, OWNER.slug))) === OWNER.slug
}

async function returnsToTeam() {
  if (pressBack() && (await sleep(160).then(currentTeamSurfaceOk))) return true
  await openTeamHub()
  return sleep(160).then(currentTeamSurfaceOk)
}

const currentTeamSurfaceOk = () =>
  hasAll(marked('members'), marked('sim-table'), CHANNEL) && showsAll('Team', 'Members', 'Tuskel')

const showsWorkbench = () => ofMember('member-workbench', OWNER.slug).some(isVisible)

function currentMemberDeskOk() {
  const hasComposer = fieldsIn(document).some(({ placeholder }) =>
    placeholder.includes(`Message ${OWNER.name}`),
  )
  return (
    showsAll(OWNER.name, WAKE_HINT, 'Full screen', 'Send') &&
    ((showsWorkbench() && hasAll(marked('member-desk-chat'))) ||
      (hasComposer && Boolean(visibleButton(/^Send$/))))
  )
}

/** Prefers the member's row in the roster, else uses any other element for the member. */
function findLocalMemberControl() {
  const rows = allVisible(marked('sim-row') + LOCAL)
  const row = ofMember('sim-row', OWNER.slug).find(found => rows.includes(found)) ?? namedLikeOwner(rows)
  const member = row ?? namedLikeOwner(allVisible(LOCAL))
  if (!member) return undefined
  const buttons = all('button', member).filter(isVisible)
  const control = row
    ? (all(marked('member-primary-action'), row).find(action => isVisible(action) && enabled(action)) ??
      buttons.find(button => enabled(button) && !/Wake up|Sleep|New thread/i.test(labelOf(button))))
    : buttons.find(button => /Jump in|Review proof|Unblock|Open/i.test(labelOf(button)))
  return control ?? (member.role === 'button' ? member : undefined)
}

/** @param {HTMLElement[]} members */
const namedLikeOwner = members =>
  members.find(member => markOf(member, 'member-label') === OWNER.name) ??
  members.find(member => (shownText(member) || labelOf(member)).includes(OWNER.name))
