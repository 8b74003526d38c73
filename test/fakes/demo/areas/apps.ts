import type { DemoArea } from '../area'
import { everyBlock } from '../everyBlock'

export const demo: DemoArea = {
  lay: ({ write }) => write('garden/notes/season.md', everyBlock),
}
