import type { DemoArea } from '../area'
import { everyBlock } from '../everyBlock'

const signal = (label: string, points: number, evidence = '') => ({
  label,
  points,
  max: 25,
  ok: !evidence,
  evidence,
})

export const demo: DemoArea = {
  lay({ write }) {
    write('garden/notes/season.md', everyBlock)
    write('.tarquen/aeo/garden.example-2026-05-04T08-00-00.json', {
      target: 'garden.example',
      brand: 'The Garden',
      score: 74,
      llmsTxt: true,
      signals: [
        signal('Structure of headings', 24),
        signal('Schema markup', 9, 'No FAQPage found.'),
        signal('Answers up front', 22),
        signal('Freshness', 19),
      ],
    })
    write('.tarquen/aeo/seeds.example-2026-05-04T08-05-00.json', {
      target: 'seeds.example',
      score: 41,
      signals: [signal('Structure of headings', 21), signal('Answers up front', 20)],
    })
    write(
      '.tarquen/aeo/history.json',
      [52, 61, 74].map((score, month) => ({ target: 'garden.example', at: `2026-0${month + 3}-04`, score })),
    )
    write('.tarquen/aeo/improvements.json', [{ target: 'seeds.example', before: 41, after: 78 }])
  },
}
