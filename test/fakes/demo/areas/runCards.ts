/** Ada's desk: what she was asked, and the cards of the runs that followed. */
import { memberDeskThreadId } from '../../../../src/lib/members/deskKey'
import { memberRunFinalOutcome } from '../../../../src/lib/members/runChat/outcome'
import { memberRunCardMessage } from '../../../../src/lib/members/runChat/runCard'
import { applyMemberRunProgress, createMemberRunState } from '../../../../src/lib/members/runChat/runState'
import type { Message, Thread } from '../../../../src/types'
import type { DemoArea } from '../area'

const HOUR = 3_600_000
const RUN_MS = 240_000
const GOAL = 'Find out why the bean bed is watered twice'

export const demo: DemoArea = {
  lay({ project, now, write }) {
    const id = memberDeskThreadId(project.id, 'ada')
    const [askedAt, lastAt] = [now - 9 * HOUR, now - 7 * HOUR]
    const desk: Thread = {
      id,
      projectId: project.id,
      title: 'Working with Ada',
      backend: 'codex',
      codexModel: 'gpt-6-astra',
      createdAt: askedAt,
      updatedAt: lastAt,
      nuvroContext: { teamMember: 'ada', deskKey: id },
      messages: [
        {
          id: 'ask',
          role: 'user',
          createdAt: askedAt,
          text: 'The beans get water twice a day. Can you find out why?',
        },
        card(now - 8 * HOUR, ['Search: beans', 'Read: garden/valves.ts', 'Edit: garden/valves.ts'], {
          useful_change: true,
          run_progress: { commits: [{ kind: 'real', real_paths: ['garden/valves.ts'] }] },
        }),
        card(lastAt, ['Read: notes/seeds.md'], { needs_user: true, ask: 'May I try the valve tonight?' }),
      ],
    }
    write(`.tarquen/threads/${project.id}/${id}.json`, desk)
  },
}

function card(startedAt: number, steps: string[], receipt: object): Message {
  const state = createMemberRunState({ runId: `demo-${startedAt}`, slug: 'ada', startedAt, goal: GOAL })
  const finishedAt = startedAt + RUN_MS
  for (const text of steps) applyMemberRunProgress(state, { kind: 'tool', text }, finishedAt)
  const { status, statusLabel, text } = memberRunFinalOutcome({ receipt, durationMs: RUN_MS })
  return memberRunCardMessage({ ...state, finishedAt, status, statusLabel, summary: text })
}
