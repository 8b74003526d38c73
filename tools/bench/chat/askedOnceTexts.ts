import { buildDecisionsBody } from '../../../src/lib/ambient/judge/decisions'
import { buildDeepPrompt } from '../../../src/lib/ambient/service/prompts'
import { buildSystemPrompt } from '../../../src/lib/homePlayer/knobs/systemPrompt'
import { pickCachedMail } from '../../../src/lib/homePlayer/mail/mailFacts'
import { dreamPrompt } from '../../../src/lib/members/dream/memberDream'
import { buildOrbThinkingPrompt } from '../../../src/lib/orb/desktop/orbPrompt'
import type { Job } from '../../../src/lib/pains/fixRuns/job'
import { buildPrompt } from '../../../src/lib/pains/fixRuns/worker/buildPrompt'
import { missionBlockAgentPrompt } from '../../../src/lib/tasks/missions/block/planner'
import { promptFor, systemPromptFor } from '../../../src/lib/world/talk/prompts'
import type { Measure } from '../measurement'

const text = (length: number) => 'Beans need water. '.repeat(length / 18)
const request = 'Water the beans'
const member = { slug: 'ana', name: 'Ana', role: 'Grower' }
const mails = Array.from({ length: 60 }, (_, index) => ({
  id: `${index}`,
  from: `Bo ${index % 9} <bo${index % 9}@example.com>`,
  subject: text(90),
  snippet: text(180),
  date: new Date(index * 1e7).toISOString(),
  unread: index % 3 === 0,
}))
const talk = {
  member,
  memberText: text(12_000),
  nowText: text(6000),
  personName: 'Ann',
  history: Array(8).fill({ role: 'user', text: text(3000) }),
  message: request,
}
const job = { problem: text(500), sourceThreadId: 't1', target: 'desktop', kind: 'fix' } as unknown as Job

/**
 * The texts that a model gets for a single question outside of a chat, each with the longest context that it can have.
 */
const texts: Record<string, [text: string, aim: number]> = {
  'A mission in a document': [
    missionBlockAgentPrompt({
      prompt: request,
      context: text(12_000),
      projectRoot: '/garden',
      sourceHead: 'a'.repeat(40),
    }),
    14_000,
  ],
  'The orb': [
    buildOrbThinkingPrompt({
      projectName: 'Garden',
      projectPath: '/garden',
      beats: Array(8).fill(text(2000)),
      members: Array(16).fill({ ...member, goal: text(120) }),
      jobs: [],
      message: request,
    }),
    15_000,
  ],
  'Listening, every minute': [
    buildDeepPrompt({ transcript: text(24_000), stateJson: '{}', trigger: 'cadence', fastReply: '' }),
    26_000,
  ],
  'The judge of a heard line': [JSON.stringify(buildDecisionsBody({ line: request })), 2000],
  'Olni, with the mail': [
    buildSystemPrompt({ mail: pickCachedMail({ views: { inbox: { messages: mails } } }) }),
    14_000,
  ],
  'Talk in the world': [systemPromptFor(talk) + promptFor(talk), 43_000],
  'A review of a memory': [dreamPrompt([{ id: '1', file: 'MEMBER.md', text: text(20_000) }]), 21_000],
  'A fix run': [buildPrompt(job, { command: 'npm test', regression: 'scripts/test-problem.js' }, null), 3000],
}

export const measure: Measure = async () =>
  Object.entries(texts).map(([name, [{ length }, aim]]) => ({
    name,
    unit: 'characters',
    runs: [length],
    aim,
  }))
