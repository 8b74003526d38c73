/** The person's conversations with the team about an existing campaign. */

import { nameOf } from '../../../../lib/apps/zeroDizevudi/words'
import { ellipsize } from '../../../../lib/base/text/plainText'
import { pluralize } from '../../../../lib/base/text/pluralize'
import type { CampaignView, TalkTurn } from '../../../../types'
import type { CampaignsState } from '../model/campaigns'
import { stillToDo } from '../model/wording'
import type { DialogueSession } from './dialogue'

export type Conversation = (session: DialogueSession, campaign: CampaignView) => Promise<void>

type NextRun = NonNullable<CampaignsState['nextRun']>

export const runTestConversation: Conversation = async ({ busy, request, say }, { id, owner }) => {
  const lead = nameOf(owner)
  busy(lead, 'Running the test')
  const test = await request('judge', { id })
  if (!test.ok) return say(lead, `The test didn’t run: ${test.error}`, true)
  if (test.passed) return say(lead, 'The test passes. That’s the finish line.')
  const result = test.score ? `${test.score.pass} of ${test.score.total} checks pass.` : 'It still fails.'
  await say(lead, result + stillToDo(test))
}

export const townLabConversation: Conversation = async ({ ask, askText, request, say }, { owner }) => {
  const lead = nameOf(owner)
  const lab = await request('world-lab', {})
  const current = lab.ok ? lab.slug : ''
  const question = 'Which business should it show at?'
  const answer = current
    ? await askText(lead, `This lab shows at ${current} in the town. ${question}`, current, 'Keep it')
    : await askText(lead, question, 'your-business', 'Not now')
  const slug = answer || current
  if (!slug) return
  const audience = await ask(lead, 'Who can see it?', ['Just me', 'Anyone walking by'])
  const saved = await request('set-world-lab', { slug, public: audience === 1 })
  if (!saved.ok) return say(lead, `That didn’t save: ${saved.error}`, true)
  await say(lead, `Done. Showing at ${saved.slug}, ${saved.public ? 'open to anyone' : 'only you'}.`)
}

export const stopCampaignConversation: Conversation = async (
  { ask, busy, request, say },
  { id, owner, title },
) => {
  const lead = nameOf(owner)
  const question = `Stop “${ellipsize(title, 80)}”? The work stays in your folder, but this campaign closes for good.`
  if ((await ask(lead, question, ['Yes, stop it', 'No, keep it'])) !== 0) return
  busy(lead, 'Stopping')
  const stop = await request('control', { id, verb: 'stop' })
  await say(lead, stop.ok ? 'Stopped. The campaign is closed.' : `It didn’t stop: ${stop.error}`, !stop.ok)
}

export const clearStuckConversation: Conversation = async ({ ask, busy, request, say }, { id, owner }) => {
  const lead = nameOf(owner)
  const question = 'Clear the stuck mission? Only do this if no other window or computer is working on it.'
  if ((await ask(lead, question, ['Yes, clear it', 'No, leave it'])) !== 0) return
  busy(lead, 'Clearing')
  const clear = await request('control', { id, verb: 'clear' })
  if (!clear.ok) return say(lead, `It didn’t clear: ${clear.error}`, true)
  await say(lead, `Cleared ${pluralize(clear.cleared ?? 0, 'stuck mission')}.`)
}

export const pauseConversation: Conversation = async ({ busy, request, say }, { id, owner }) => {
  busy(nameOf(owner), 'Pausing')
  const pause = await request('control', { id, verb: 'pause' })
  if (!pause.ok) await say(nameOf(owner), `It didn’t pause: ${pause.error}`, true)
}

export const keepGoingConversation =
  (nextRun: NextRun): Conversation =>
  async ({ busy, request, say }, { id, owner, state }) => {
    busy(nameOf(owner), 'Getting to work')
    const resume = state === 'paused' ? await request('control', { id, verb: 'resume' }) : undefined
    const run = resume?.ok === false ? resume : await request('run', { id, ...nextRun })
    if (!run.ok) await say(nameOf(owner), `We couldn’t start: ${run.error}`, true)
  }

export const engineConversation =
  (choose: (nextRun: NextRun) => void): Conversation =>
  async ({ ask, busy, request, say }, { owner }) => {
    const lead = nameOf(owner)
    busy(lead, 'Looking for engines')
    const found = await request('engines', {})
    if (!found.ok) return say(lead, found.error, true)
    const offered = found.engines.map(({ label, detail }) => ({ label, sub: detail }))
    const engine = found.engines[await ask(lead, 'Which engine should run our next stretch?', offered)]
    const pace = await ask(lead, 'And at what pace?', [
      { label: 'Straight through', sub: 'Until the stretch is over' },
      { label: 'In shifts', sub: '50 minutes of work, 10 of break' },
    ])
    choose({ engine: engine?.id ?? found.fallback, shifts: pace === 1 })
  }

const OPENERS = ['How’s it going?', 'What did you find?']
const SOMETHING_ELSE = 'Say something else…'
const GOODBYE = 'That’s all for now'

export const oneOnOneConversation =
  (member: string): Conversation =>
  async ({ ask, askText, busy, request, say }, { id, title, missions }) => {
    const name = nameOf(member)
    const own = missions.filter(mission => mission.member === member)
    const kept = own.filter(({ outcome }) => outcome === 'kept').length
    const record =
      own.length > 0
        ? `On “${title}” I’ve had ${pluralize(own.length, 'mission')}, ${kept} kept.`
        : `I haven’t finished a mission on “${title}” yet.`
    const choices = [...OPENERS, SOMETHING_ELSE, GOODBYE]
    const choice = choices[await ask(name, `Hey. ${record} What’s on your mind?`, choices)]
    if (choice === GOODBYE) return

    /** Returns the teammate's next line. */
    async function confirm(rule: string): Promise<string> {
      const question = `So from the next mission, the rule is: “${rule}” Right?`
      if ((await ask(name, question, ['Yes, exactly', 'Not quite'])) !== 0) return 'Okay. Say it another way?'
      const note = await request('note', { id, rule })
      return note.ok ? 'Saved. Anything else?' : note.error
    }

    const history: TalkTurn[] = []
    let message =
      choice === SOMETHING_ELSE ? await askText(name, 'Go ahead.', 'I want you to…', 'Never mind') : choice
    while (message) {
      busy(name, 'Thinking')
      const answer = await request('talk', { id, member, message, history: history.slice(-8) })
      let prompt = answer.ok ? answer.reply : answer.error
      history.push({ who: 'Person', text: message }, ...(answer.ok ? [{ who: name, text: prompt }] : []))
      if (answer.ok && answer.rule) {
        if (prompt) await say(name, prompt)
        prompt = await confirm(answer.rule)
      }
      message = await askText(name, prompt, 'Reply…', GOODBYE)
    }
  }
