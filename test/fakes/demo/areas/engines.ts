import { join } from 'node:path'
import type { DemoArea } from '../area'

export const demo: DemoArea = {
  start: ({ fakes, home }) => ({
    TARQUEN_CLAUDE_BIN: join(fakes, 'claude/claude.js'),
    TARQUEN_CODEX_BIN: join(fakes, 'codex/codex.js'),
    FAKE_CODEX: home,
  }),
}
