import type { AmbientCard } from '../../../types'
import { AmbientCardView } from './ambient/AmbientCardView'
import { CloudWakeCard } from './CloudWakeCard'
import { ComputerStepsCard } from './computer/ComputerStepsCard'
import { HelperRows } from './HelperRows'

export const ComputerSteps = () => (
  <ComputerStepsCard
    live
    calls={[
      {
        id: '1',
        label: 'Opened Calendar',
        done: true,
        computer: { action: 'open_app', finished: true, ok: true },
      },
      {
        id: '2',
        label: 'Clicked in Calendar',
        done: true,
        computer: { action: 'click', finished: true, ok: false, error: 'The window was gone.' },
      },
      { id: '3', label: 'Typed “Water the beans”', done: false, computer: { action: 'type' } },
    ]}
  />
)

export const CloudWake = () => <CloudWakeCard wake={{ startedAt: Date.now() - 12_000, expectedMs: 40_000 }} />

export const Helpers = () => (
  <HelperRows
    helpers={[
      {
        id: '1',
        status: 'finished',
        task: 'Measure the hoses',
        model: 'small',
        startedAt: 1,
        endedAt: 42_000,
        response: 'The north hose is **too short**.',
      },
      { id: '2', status: 'working', task: 'Read the forecast', model: 'small', startedAt: Date.now() - 5000 },
      { id: '3', status: 'unknown', task: 'Ask the neighbour', model: '' },
    ]}
  />
)

const listening: AmbientCard = {
  status: 'listening',
  privateMode: false,
  progressLine: '14 lines heard, 1 answer',
  micMessage: '',
  preset: 'ambient',
  startedAt: '2026-03-01T08:00:00Z',
  updatedAt: 1,
  endedAt: null,
  livePath: '/days/2026-03-01/live.md',
  dir: null,
  date: '2026-03-01',
  review: null,
  reviewOnly: false,
  linesHeard: 14,
  answers: 1,
  thoughts: 2,
  creditsSpent: null,
  lastLines: [{ at: '1', text: 'We are out of compost again.' }],
  displayLines: [{ at: '1', text: 'We are out of compost again.' }],
  ideas: [{ title: 'A standing order for compost', why: 'It ran out twice this month.' }],
  autoActions: [],
  answerItems: [{ id: 'a', label: 'Said when the tank is full', line: 'When is the tank full?' }],
  jobs: [
    {
      id: 'j',
      title: 'Order compost',
      status: 'needs_user',
      taskId: 'G-7',
      owner: 'Ann',
      engine: 'codex',
      approvalRequired: true,
      estimateCredits: 4,
    },
  ],
}

export const Listening = () => (
  <AmbientCardView card={listening} onOpenTranscript={() => {}} onOpenTask={() => {}} />
)
