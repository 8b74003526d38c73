import { join } from 'node:path'
import type { DemoArea } from '../area'

export const demo: DemoArea = {
  start: ({ fakes }) => ({ NUVRO_CLI_BIN: join(fakes, 'nuvro/nuvro.js') }),
}
