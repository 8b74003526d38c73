import type { DemoArea } from '../area'

const IDEAS = [
  {
    said: 'Kitchen scraps could feed next year’s beds',
    shape: 'loop',
    labels: ['Scraps', 'Compost', 'Beds', 'Harvest'],
    thinking: { move: 'reframe', note: 'You saw waste as a beginning.' },
  },
  {
    said: 'Let rain fill barrels uphill, so no pump is needed',
    shape: 'flow',
    labels: ['Roof', 'Barrels', 'Drip line'],
    thinking: { move: 'constraint', note: 'You took the pump away and asked what is left.' },
  },
]

export const demo: DemoArea = {
  lay({ write, now }) {
    const cards = IDEAS.map((idea, index) => ({ ...idea, id: `demo-${index}`, at: now, confidence: 0.7 }))
    write('.tarquen/mind/cards.jsonl', cards.map(card => `${JSON.stringify(card)}\n`).join(''))
  },
}
