import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { FeedAuthorWire, FeedCardWire } from '../../../../src/types'
import { FEED_FILE, feedCard, teammate } from '../../nuvro/feedFile'
import { stripedPng } from '../../pictures'
import type { DemoArea } from '../area'

const [ada, basil, scout] = [teammate('Ada'), teammate('Basil'), teammate('Scout')]
const you: FeedAuthorWire = { id: 'you', name: 'You', type: 'user' }

const BEDS = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 100">${[
  'Beans',
  'Kale',
  'Roots',
  'Rest',
]
  .map(
    (bed, at) =>
      `<rect x="${8 + at * 78}" y="10" width="70" height="80" rx="6" fill="none" stroke="currentColor"/>` +
      `<text x="${43 + at * 78}" y="55" text-anchor="middle" font-size="13" fill="currentColor">${bed}</text>`,
  )
  .join('')}</svg>`

/** Every kind of card, state and picture. */
export const demo: DemoArea = {
  lay({ home, now, write }) {
    const ago = (minutes: number) => new Date(now - minutes * 60_000).toISOString()
    const messages = {
      'idea:drip': [
        { id: 'm1', from: you, text: 'Does it fit the old tap?', at: ago(6) },
        { id: 'm2', from: ada, text: 'With a half-inch adapter, yes. It is in the 38 dollars.', at: ago(5) },
      ],
    }
    write(`garden/${FEED_FILE}`, {
      theme: { text: 'Get the garden through winter with less water' },
      cards: cards(ago),
      messages,
      notes: [{ id: 'n1', line: 'Never open a valve without asking.', at: ago(3000) }],
    })
    mkdirSync(join(home, 'garden/notes'), { recursive: true })
    writeFileSync(join(home, 'garden/notes/soil.png'), stripedPng(960, 360))
    write(
      'garden/nuvro/now.md',
      `# Now\n\n## Needs you (${new Date(now).toISOString().slice(0, 10)})\n\n- Decide on the drip line before the frost comes\n`,
    )
  },
  start: () => ({ FAKE_FEED_PACE_MS: '50' }),
}

function cards(ago: (minutes: number) => string): FeedCardWire[] {
  const card = (id: string, author: FeedAuthorWire, minutes: number, fields: Partial<FeedCardWire>) =>
    feedCard(id, { author, created_at: ago(minutes), ...fields })
  const approved = (minutes: number) => ({
    choice: 'approve' as const,
    by: 'you',
    at: ago(minutes),
    note: null,
  })
  const points = (values: Record<string, number>) =>
    Object.entries(values).map(([label, value]) => ({ label, value }))
  return [
    card('idea:drip', ada, 8, {
      title: 'Lay a drip line in the bean bed',
      body: 'The hose timer can’t be set to less than two rounds a day. A drip line waters once, at the roots.',
      why: 'The beans get twice the water that they need, and two plants have mildew.',
      story: ['The sensor reads wet all day.', 'The timer has two programs.', 'A line costs 38 dollars.'],
      visual: { kind: 'metric', label: 'Water for the beans, per week', value: '140 l', change: '−50%' },
      backers: [basil, scout],
      sparked_by: 'Three weeks of moisture readings',
      powered_by: 'Claude',
      guarded_lane: 'spending',
      message_count: 2,
      last_message_at: ago(5),
      reactions: [{ emoji: '👍', count: 2, by: [basil, scout], mine: false }],
    }),
    card('ask:garlic', scout, 25, {
      kind: 'question',
      needs_decision: true,
      title: 'May I give the empty bed to garlic?',
      body: 'It has to be in the ground within ten days, and would hold the bed until July.',
      visual: { kind: 'drawing', svg: BEDS, alt: 'The four beds; the last one rests' },
    }),
    card('idea:sensors', ada, 40, {
      title: 'Calibrate the four moisture sensors',
      state: 'working',
      decision: approved(12),
      run: { status: 'running', started_at: ago(12), limit_minutes: 30 },
      progress: 'Two of four are done; the kale bed reads 9% too dry.',
    }),
    card('post:a1', you, 55, {
      kind: 'post',
      body: 'Frost is forecast for Thursday. What do we cover first?',
      replies: [
        { id: 'r1', author: scout, text: 'The young beans. Kale tastes better after a frost.', at: ago(53) },
        {
          id: 'r2',
          author: ada,
          text: 'And drain the hose, or the valve cracks. I can write the steps down.',
          at: ago(52),
        },
        {
          id: 'r3',
          author: basil,
          kind: 'outcome',
          text: 'Cover the beans, then drain the hose.',
          at: ago(50),
        },
      ],
      discussion: { status: 'done', round: 1, rounds_max: 2, picks: [], updated_at: ago(50) },
      outcome: {
        reply_id: 'r3',
        by: basil,
        answer: 'Cover the beans, then drain the hose.',
        next: 'Count the fleece covers in the shed.',
        owner: ada,
        needs_you: { question: 'Buy more fleece if it is short?', choices: ['Yes', 'Use old sheets'] },
      },
    }),
    card('result:costs', scout, 90, {
      kind: 'result',
      title: 'The season cost 412 dollars',
      body: 'Seeds and compost are two thirds of it.',
      source: { type: 'task', id: 'garden-task-5' },
      visual: {
        kind: 'chart',
        chart: 'bar',
        title: 'Spent this season',
        unit: '$',
        data: points({ Seeds: 148, Compost: 126, Tools: 74, Water: 64 }),
      },
      proof: {
        summary: 'Summed 31 receipts and checked them against the bank statement.',
        checks: [
          { name: 'Receipts add up', passed: true },
          { name: 'node --test test/season-costs.test.js', passed: true, passed_tests: 6 },
        ],
      },
      reactions: [{ emoji: '🔥', count: 1, by: [you], mine: true }],
    }),
    card('task:garden-task-2:accept', basil, 130, {
      kind: 'question',
      needs_decision: true,
      title: 'The seed list is up to date. Accept it?',
      source: { type: 'task', id: 'garden-task-2' },
      visual: {
        kind: 'before_after',
        before: '41 packets, 12 without a date',
        after: '33 packets, all dated',
      },
      proof: {
        summary: 'Compared with the packets in the shed.',
        checks: [{ name: 'Every packet is listed', passed: true }],
      },
    }),
    card('idea:rotation', basil, 180, {
      title: 'Plan next year’s rotation',
      why: 'The brassicas have had the same bed for three years.',
      attempt: 2,
      last_failure: { reason: 'The journal has no entries for the second year.' },
      visual: {
        kind: 'steps',
        steps: ['Read three years of the journal', 'Group the plants by family', 'Draft the four beds'],
      },
    }),
    card('post:a2', ada, 260, {
      kind: 'post',
      body: 'Found it: the second round comes from this line, not from the timer.',
      visual: {
        kind: 'code',
        language: 'ts',
        code: 'if (bed.moisture < DRY || isEvening(now)) {\n  openValve(bed)\n}',
        caption: 'garden/valves.ts',
      },
      replies: [
        { id: 'r4', author: basil, text: 'I can note the change in the watering plan.', at: ago(250) },
      ],
      work: [
        {
          id: 'w1',
          reply_id: 'r4',
          member: 'Basil',
          status: 'failed',
          message: 'Not sent yet',
          can_retry: true,
        },
      ],
    }),
    card('update:barrel', ada, 420, {
      kind: 'update',
      title: 'The rain barrel is filling again',
      visual: {
        kind: 'chart',
        chart: 'line',
        title: 'In the barrel',
        unit: 'l',
        data: points({ Mon: 20, Tue: 18, Wed: 64, Thu: 110, Fri: 104, Sat: 150 }),
      },
    }),
    card('post:a3', scout, 1500, {
      kind: 'post',
      body: 'The soil of the kale bed, layer by layer. The clay begins at twenty centimetres.',
      visual: { kind: 'image', path: 'notes/soil.png', alt: 'Layers of soil, from dark to pale' },
      reactions: [{ emoji: '👀', count: 1, by: [ada], mine: false }],
    }),
    card('idea:bench', basil, 1700, {
      title: 'Order larch boards for the bench by the pond',
      can_decide: false,
      cannot_decide_reason: 'The budget for spring has to be set first.',
    }),
    card('result:overflow', ada, 2900, {
      kind: 'result',
      state: 'failed',
      title: 'The patch on the overflow did not hold',
      body: 'It leaked again after a day. The crack runs below the tap.',
      proof: {
        summary: 'Filled the barrel and waited.',
        checks: [{ name: 'Holds water for a day', passed: false }],
      },
    }),
    card('result:slugs', scout, 4300, {
      kind: 'result',
      result_of: 'idea:slugs',
      title: 'Wool pellets keep slugs off best',
      body: 'Copper tape came second; beer traps drew more slugs than they caught.',
    }),
    card('idea:slugs', scout, 5800, {
      title: 'Compare three ways to keep slugs off kale',
      decision: approved(5700),
    }),
  ]
}
