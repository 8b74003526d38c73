import { join } from 'node:path'
import { startFakeBackend } from '../backend/server'
import { layDemoHome } from './home'

/** Starts the backend in this process and answers the settings under which the application finds all stand-ins. */
export async function startDemo(fakes: string, home: string): Promise<Record<string, string>> {
  layDemoHome(home)
  const { url } = await startFakeBackend()
  return {
    HOME: home,
    USERPROFILE: home,
    TARQUEN_BACKEND_URL: url,
    TARQUEN_APP_URL: url,
    NUVRO_CLI_BIN: join(fakes, 'nuvro/nuvro.js'),
    TARQUEN_CLAUDE_BIN: join(fakes, 'claude/claude.js'),
    TARQUEN_CODEX_BIN: join(fakes, 'codex/codex.js'),
    FAKE_CODEX: home,
  }
}
