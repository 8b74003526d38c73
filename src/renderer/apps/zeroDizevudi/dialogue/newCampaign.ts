/** Leads from a folder and a question to a running campaign. Nothing starts until the person has approved the test. */

import { nameOf } from '../../../../lib/apps/zeroDizevudi/words'
import { pluralize } from '../../../../lib/base/text/pluralize'
import type { Project } from '../../../../types'
import { dollars, stillToDo } from '../model/wording'
import type { DialogueSession } from './dialogue'
import { GUIDE } from './statusLine'

export interface NewCampaignNeeds {
  /** The projects on this computer, the most likely first. */
  folders: Project[]
  addFolder: () => Promise<Project | undefined>
  onStarted: (id: string) => Promise<void>
}

const NEVER_MIND = 'Never mind'
const BUDGETS = [5, 20, 50]
/** The tool would draft a test for a longer goal, but not start the campaign. */
const LONGEST_GOAL = 200

const QUESTION =
  /\?\s*$|^(?:why|what|how|does|do|is|are|can|which|when|where|who|find out|figure out|see if|test whether|learn|understand|name|compare|pick)\b/i
const DEED = /^(?:make|build|ship|add|fix|get|write|create|cut|speed|reduce|grow)\b/i

export function goalAcknowledgement(goal: string): string {
  if (QUESTION.test(goal)) return 'A real question. We’ll answer it with evidence, not opinion.'
  if (DEED.test(goal)) return 'Something to make happen. Good. We’ll know it’s done when the test passes.'
  return 'Got it. One goal, clear enough to chase.'
}

export async function newCampaignConversation(
  session: DialogueSession,
  needs: NewCampaignNeeds,
): Promise<void> {
  const { ask, askText, busy, request, say } = session
  const folder = await askFolder(session, needs)
  if (!folder) return
  const place = await request('inspect', { folder })
  if (!place.ok) return say(GUIDE, place.error, true)

  const plan = await agreeOnTest(session, folder, `${place.name}: ${pluralize(place.files, 'thing')} in it.`)
  if (!plan) return
  const leads = [...new Set([...place.members, 'researcher', 'builder'])].filter(slug => slug !== 'validator')
  const offered = leads.map(slug => ({
    label: nameOf(slug),
    sub: place.members.includes(slug) ? 'Already on the team' : 'A new teammate',
  }))
  const lead = leads[await ask(GUIDE, 'Who leads it? A validator checks their work.', offered)]!
  const bet = await askText(
    GUIDE,
    'What’s your hypothesis: your best guess today?',
    'I think…',
    'No guess yet',
  )
  const wrongIf =
    bet && (await askText(GUIDE, 'What would prove it wrong?', 'It’s disproved if…', 'Not sure'))
  const caps = [...BUDGETS.map(dollars), NEVER_MIND]
  const budget = BUDGETS[await ask(GUIDE, 'How much may the team spend at most?', caps)]
  if (!budget) return

  busy(GUIDE, 'Setting up the lab')
  const started = await request('start', { folder, ...plan, lead, bet, wrongIf, budget })
  if (!started.ok)
    return say(
      GUIDE,
      `${started.refused ? 'There’s nothing to chase' : 'It didn’t start'}: ${started.error}`,
      true,
    )
  await needs.onStarted(started.id)

  const ready = `${started.installed ? 'The folder is set up and the' : 'The'} lab is ready. Shall we begin?`
  if ((await ask(nameOf(lead), ready, ['Begin', 'Later'])) !== 0) return
  busy(nameOf(lead), 'Getting to work')
  const run = await request('run', { id: started.id, engine: 'auto' })
  if (!run.ok) await say(nameOf(lead), `We couldn’t start: ${run.error}`, true)
}

async function askFolder({ ask }: DialogueSession, { folders, addFolder }: NewCampaignNeeds) {
  const shown = folders.slice(0, 6)
  const choices = [
    ...shown.map(({ name, path }) => ({ label: name, sub: path })),
    'Another folder…',
    NEVER_MIND,
  ]
  const choice = await ask(GUIDE, 'Which folder should the team work in?', choices)
  return (choice === shown.length ? await addFolder() : shown[choice])?.path
}

async function agreeOnTest(
  { ask, askText, busy, request, say }: DialogueSession,
  folder: string,
  opening: string,
) {
  let prompt = `${opening} What do you want to find out, or make happen?`
  for (;;) {
    const goal = await askText(GUIDE, prompt, 'One sentence', NEVER_MIND)
    if (!goal) return undefined
    prompt = 'Say it another way?'
    if (goal.length > LONGEST_GOAL) {
      await say(GUIDE, 'The goal needs to be one sentence.', true)
      continue
    }
    await say(GUIDE, goalAcknowledgement(goal))
    busy(GUIDE, 'Writing a test that fails today')
    const answer = await request('draft', { folder, goal })
    if (!answer.ok) {
      await say(GUIDE, answer.error, true)
      continue
    }
    const { draft } = answer
    const today = draft.score
      ? `Today ${draft.score.pass} of ${draft.score.total} checks pass.`
      : 'It fails today.'
    await say(GUIDE, `${draft.why} ${today}${stillToDo(draft)}`.trim())
    const choices = ['Yes, that’s the finish line', 'Ask it differently', NEVER_MIND]
    const choice = await ask(GUIDE, `The test is:\n${draft.judge}\nAre we done when it passes?`, choices)
    if (choice !== 1) return choice === 0 ? { goal, id: draft.id, judge: draft.judge } : undefined
  }
}
