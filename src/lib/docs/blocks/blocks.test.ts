import { expect, onTestFinished, test, vi } from 'vitest'
import type { MissionBlockResult, ProjectMemberLoopStatus } from '../../../types'
import type { EmbedConfig } from '../markdown/embeds'
import {
  type DataBlockEdit,
  mergeTeamIntoFleet,
  readDataBlockEdit,
  writeDataBlockEdit,
} from './dataBlockEdit'
import { contextAround, extractChartConfig, widgetOf } from './generation'
import { followRun } from './missionRun'
import { describeTaskStatus, taskOfMission } from './missionTask'

const point = { label: 'a', value: 1 }

test.each<[string, EmbedConfig, Partial<DataBlockEdit>, EmbedConfig]>([
  [
    'chart',
    { type: 'line', data: [point], prompt: 'p' },
    {},
    { kind: 'line', title: '', data: [point], prompt: 'p' },
  ],
  [
    'chart',
    { series: [{ color: 'red', points: [point] }] },
    {
      seriesGroups: [
        {
          name: '',
          rows: [
            { label: 'b', value: '2.5' },
            { label: ' ', value: '' },
          ],
        },
      ],
    },
    { kind: 'bar', title: '', series: [{ color: 'red', points: [{ label: 'b', value: 2.5 }] }] },
  ],
  ['gauge', { title: 'T', value: 1, max: 5 }, { max: '' }, { label: 'T', value: 1 }],
  ['fleet', { cost: 7 }, { value: '9' }, { cost: 9 }],
  ['fleet', { cost: { spent: 1, budget: 2 } }, { value: '', max: ' ' }, {}],
  [
    'fleet',
    { agents: ['Ann', 'Bo', { name: 'Cy', task: 't' }], jobs: [{ name: 'Build' }] },
    {
      agents: [
        { name: 'Cyd', status: '', src: 2 },
        { name: 'Ann', status: '', src: 0 },
        { name: 'Bo', status: 'done', src: 1 },
      ],
    },
    {
      agents: [{ name: 'Cyd', task: 't' }, 'Ann', { name: 'Bo', status: 'done' }],
      jobs: [{ name: 'Build' }],
    },
  ],
])('editing the %s %j', (kind, config, change, saved) => {
  expect(writeDataBlockEdit({ ...readDataBlockEdit(kind, config)!, ...change })).toEqual(saved)
})

test('the team fills a fleet, which keeps its own spelling', () => {
  const member = (name: string, state: string) => ({
    name,
    slug: name,
    loopStatus: { state, now: 'Reading' } as ProjectMemberLoopStatus,
  })
  expect(
    mergeTeamIntoFleet(
      [{ name: 'ANN', task: 'Old', progress: 5 }],
      [member('Ann', 'waiting'), member('Bo', 'working')],
    ),
  ).toEqual([
    { name: 'ANN', status: 'waiting', progress: 5 },
    { name: 'Bo', status: 'working', task: 'Reading' },
  ])
})

test("a model's answers are read with care, and it is shown the text around its block", () => {
  expect(extractChartConfig('Here: ```json\n{"data":[]}\n``` Enjoy {it}')).toEqual({ data: [] })
  expect(extractChartConfig('No idea.')).toBeUndefined()
  expect(widgetOf('```html\n<style>a{}</style>\n\n<script>1</script>\n```')).toBe(
    '<div>\n<style>a{}</style>\n<script>1</script>\n</div>',
  )
  expect(() => widgetOf('<div><script>let a =')).toThrow('an unclosed <script> tag')
  expect(contextAround(`${'a'.repeat(50)}FENCEb`, 'FENCE', 30)).toBe(`…${'a'.repeat(15)}[THIS BLOCK]b`)
})

const going = (): MissionBlockResult => ({ ok: true, status: 'running', updatedAt: new Date().toISOString() })

test.each<[string, (read: number) => MissionBlockResult | Promise<MissionBlockResult>]>([
  ['mission receipt is missing', () => ({ ok: false })],
  ['the run ended in an unknown state', () => ({ ok: true, status: 'done', output: ' ' })],
  ['the run stopped while the editor was closed', () => ({ ...going(), updatedAt: '2020-01-01' })],
  ['the run receipt stopped answering', read => (read < 2 ? going() : new Promise(() => {}))],
  ['the run outlived its time cap', going],
  ['mission did not finish', read => (read < 2 ? going() : { ok: false, status: 'error', runId: 'r' })],
])('a followed run ends with "%s"', async (error, answer) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let reads = 0
  const ending = followRun('r', {
    readStatus: async () => answer(reads++),
    isWanted: () => true,
    showStage() {},
  })
  await vi.runAllTimersAsync()
  expect(await ending).toMatchObject({ error })
})

test('a run whose block has gone is let go without a word', async () => {
  expect(
    await followRun('r', { readStatus: async () => going(), isWanted: () => false, showStage() {} }),
  ).toBeUndefined()
})

test('a task is told of in a sentence, and its title is never an option', () => {
  expect(describeTaskStatus('T', { status: 'IN_PROGRESS', claimed_by: 'ann' })).toBe(
    'Task T is being worked by ann.',
  )
  expect(describeTaskStatus('T', { status: 'done', result: 'Four\nbeds.' })).toBe(
    'Task T is done. Four beds.',
  )
  expect(describeTaskStatus('T', { status: 'parked' })).toBe('Task T status: parked.')
  expect(taskOfMission('/p', '--force it').title).toBe('force it')
})
