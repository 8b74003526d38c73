/** The person's desktop, for the running test: it opens nothing and remembers the links. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { temporaryFolder } from '../support/temporaryFolder'

export function fakeDesktop() {
  const folder = temporaryFolder()
  const record = join(folder, 'opened')
  for (const opener of ['open', 'xdg-open']) {
    writeFileSync(
      join(folder, opener),
      `#!/bin/sh\nfor link; do :; done\nprintf '%s\\n' "$link" >> "\${0%/*}/opened"\n`,
      { mode: 0o755 },
    )
  }
  return {
    /** For the application that runs for the test. */
    env: { PATH: folder + delimiter + process.env.PATH },
    /** Every link so far, the oldest first. */
    opened: () => (existsSync(record) ? readFileSync(record, 'utf8').trim().split('\n') : []),
  }
}
