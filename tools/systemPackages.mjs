/** Installs programs with the system's package manager. */
import { spawnSync } from 'node:child_process'

/**
 * Installs packages on Debian and Ubuntu, if we are root, and returns whether that worked. Otherwise the person has to
 * do it.
 * @param {string[]} packages
 */
export function installSystemPackages(packages) {
  if (process.platform !== 'linux' || process.getuid?.() !== 0) return false
  console.error(`Installing ${packages.join(' and ')} with the system's package manager.`)
  return apt('update') && apt('install', '--yes', ...packages)
}

/** @param {string[]} args */
function apt(...args) {
  // Waits if another program is just installing.
  const { status } = spawnSync('apt-get', ['--quiet', '-o', 'DPkg::Lock::Timeout=300', ...args], {
    stdio: ['ignore', 2, 2],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  })
  return status === 0
}
