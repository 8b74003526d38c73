/** `/fix the beans get water twice` lands on the garden's own remote. Fixes of "this app", and apps, go to a small source. */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fixableSource } from '../../fixableSource'
import type { DemoArea } from '../area'

const SOURCE = 'nuvro-source'

export const demo: DemoArea = {
  lay({ home, write }) {
    write('garden/.nuvro/native-problem-loop.json', { verifier: 'node --test' })
    for (const [file, text] of Object.entries(fixableSource())) write(`${SOURCE}/${file}`, text)
    const ann = ['-c', 'user.name=Ann', '-c', 'user.email=ann@nuvro.example', '-c', 'commit.gpgsign=false']
    for (const args of [
      ['init', '-b', 'main'],
      ['add', '-A'],
      [...ann, 'commit', '-m', 'Begin'],
    ])
      git(join(home, SOURCE), ...args)
  },

  // At the start, the garden surely has its first commit.
  start({ home }) {
    for (const name of ['garden', SOURCE]) {
      const [checkout, remotes] = [join(home, name), join(home, '.remotes', name)]
      if (existsSync(remotes) || !existsSync(join(checkout, '.git'))) continue
      mkdirSync(remotes, { recursive: true })
      git(remotes, 'clone', '--bare', checkout, 'origin.git')
      git(checkout, 'remote', 'add', 'origin', join(remotes, 'origin.git'))
      git(checkout, 'fetch', 'origin')
    }
    // Codex builds, and Claude reviews, only on a Mac.
    const mac = join(home, '.fix-stand-ins')
    mkdirSync(mac, { recursive: true })
    writeFileSync(
      join(mac, 'machine.json'),
      JSON.stringify({ platform: 'darwin', arch: 'arm64', programs: [] }),
    )
    return {
      TARQUEN_INTERNAL: '1',
      TARQUEN_DESKTOP_SOURCE_ROOT: join(home, SOURCE),
      TARQUEN_FAKE_FIX_MACHINE: mac,
    }
  },
}

const git = (cwd: string, ...args: string[]) => spawnSync('git', args, { cwd })
