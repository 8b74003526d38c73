/**
 * Tests that a new member is trained question by question, and gets no room before its proof and its stop rule are
 * known.
 */
import { press, visibleButton } from '../frame/screen.page.js'
import { enabled, gate, need, one, sleep, typeInto, waitFor } from '../frame/steps.page.js'
import { answerTo, deskThreadId, hasAll, marked, memberOfThread } from '../frame/teamHub.page.js'
import { holdsAll, showsAll } from './hub.page.js'

const SCOUT = 'research-scout'
const CREATE = '[data-member-training-create]'
const FIRST_ANSWERS = [
  'Research Scout',
  'Lead researcher',
  'Finds high-fit prospects before outreach',
  'Local project research and lead qualification only',
]
const PROOF_QUESTION = /What proof makes their work acceptable\?|What does done look like for their work\?/i

/** @param {import('./hub.page.js').PreparedProject} project */
export async function trainMember(project) {
  need(press(visibleButton(/^\+ Member$/)), 'Team member training button missing')
  const memberTrainingEntryOk = await gate(
    () => hasAll(marked('member-training')) && insistsOn('Who are we training?'),
    'Team member training panel did not open',
  )
  for (const answer of FIRST_ANSWERS)
    need(await answerTrainingField(answer), 'Team member training answer failed', { answer })
  const memberTrainingGuardOk = await gate(
    () => insistsOn(PROOF_QUESTION),
    'Team member training did not block missing proof',
    { everyMs: 120 },
  )
  need(
    await answerTrainingField('Returns sourced lead list with why-now proof'),
    'Team member training proof answer failed',
  )
  await waitFor(() => insistsOn('When should this member stop and ask?'), 120)
  need(
    await answerTrainingField('Stop when sources are thin or outreach would need approval'),
    'Team member training stop-rule answer failed',
  )
  press(
    await gate(() => enabled(one(CREATE)), 'Team member training Create room stayed disabled', {
      everyMs: 120,
    }),
  )
  const hasRoom = await gate(
    () => isTrained(project),
    'Team member training did not create and open the member room',
    {
      everyMs: 250,
    },
  )
  return {
    memberTrainingEntryOk,
    memberTrainingGuardOk,
    memberTrainingCreateOk: hasRoom,
    memberTrainingThreadOk: hasRoom,
  }
}

/** @param {string | RegExp} question */
const insistsOn = question => hasAll(`${CREATE}:disabled`) && showsAll(question)

/** @param {string} text */
async function answerTrainingField(text) {
  const field = await waitFor(() => enabled(one('[data-member-training-input]')), 120)
  if (!field) return false
  typeInto(/** @type {HTMLInputElement} */ (field), text)
  await sleep(80)
  if (!press(one('[data-member-training-answer]'))) return false
  await sleep(160)
  return true
}

/** @param {import('./hub.page.js').PreparedProject} project */
async function isTrained({ id, path }) {
  const [member, contract, logs] = await Promise.all([
    memberOfThread(id, deskThreadId(id, SCOUT)),
    answerTo(bridge => bridge.readProjectNuvroDoc(path, 'team', SCOUT)),
    answerTo(bridge => bridge.listProjectNuvroLogs(path, 'team', SCOUT)),
  ])
  return (
    member === SCOUT &&
    showsAll('Research Scout', /Member workbench|Wake streams live/) &&
    holdsAll(
      contract?.content ?? '',
      'Proof Standard',
      'Returns sourced lead list',
      'Stop when sources are thin',
    ) &&
    (logs ?? []).some(({ preview }) => /Returns sourced lead list|ready_for_room/.test(preview))
  )
}
