import { configFence as fence } from '../../../src/lib/docs/markdown/embeds'
import { WATERING_WIDGET } from '../backend/blockAnswers'

const months = (...values: number[]) =>
  values.map((value, at) => ({ label: ['Apr', 'May', 'Jun', 'Jul', 'Aug'][at], value }))

/** A document that shows every special block. */
export const everyBlock = `${[
  '# The season in numbers',
  'Point at a block for its controls, or type / on an empty line to add one.',
  fence('metric', { label: 'Harvested so far', value: '148 kg' }),
  fence('chart', {
    type: 'bar',
    title: 'Harvest by month',
    unit: 'kg',
    data: months(6, 18, 34, 52, 38),
    prompt: 'The harvest by month',
  }),
  fence('chart', {
    kind: 'line',
    title: 'Soil moisture',
    unit: '%',
    series: [
      { name: 'North bed', points: months(61, 55, 42, 38, 47) },
      { name: 'South bed', points: months(52, 41, 30, 24, 35) },
    ],
  }),
  fence('chart', {
    kind: 'donut',
    title: 'What grew',
    unit: 'kg',
    data: [
      { label: 'Tomatoes', value: 64 },
      { label: 'Beans', value: 47 },
      { label: 'Kale', value: 37 },
    ],
  }),
  fence('gauge', { label: 'Rain barrel', value: 164, max: 200, caption: 'Enough for nine dry days.' }),
  fence('fleet', {
    title: 'Garden crew',
    agents: [{ name: 'Scout', status: 'working', task: 'Reading the sensors', progress: 60 }, 'Planner'],
    jobs: [{ label: 'Order seeds', status: 'done' }],
    cost: { spent: 4.2, budget: 20 },
  }),
  fence('graph', {
    title: 'Good neighbours',
    nodes: [
      { id: 'Tomato', size: 18 },
      { id: 'Basil' },
      { id: 'Carrot' },
      { id: 'Onion' },
      { id: 'Marigold' },
    ],
    edges: [
      { from: 'Tomato', to: 'Basil', weight: 3 },
      { from: 'Tomato', to: 'Carrot' },
      { from: 'Carrot', to: 'Onion' },
      { from: 'Tomato', to: 'Marigold', dashes: true },
    ],
  }),
  '```csv\nBed,Crop,Sown\nNorth,Broad beans,February\nSouth,Tomatoes,May\n```',
  '## Try it',
  WATERING_WIDGET,
  '## Ask for more',
  fence('ask', {
    prompt: 'Which bed needs water first?',
    answer: 'The **south bed**: it has been under 35% since June.',
  }),
  fence('build', { prompt: 'A plan for the autumn' }),
  fence('interactive', { prompt: 'A calculator for watering' }),
  fence('image', { prompt: 'The beds in evening light' }),
  fence('mission', {
    prompt: 'Check that every bed has a valve',
    status: 'error',
    error: 'The valve list could not be read.',
  }),
  fence('app', { slug: 'reports' }),
].join('\n\n')}\n`
