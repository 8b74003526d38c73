/** Programs that come from the system's package manager. */
import { spawnSync } from 'node:child_process'

/**
 * Installs packages on Debian and Ubuntu when we may, and tells whether that has worked. Elsewhere, and without the
 * right to do it, the person has to.
 * @param {string[]} packages
 */
export function installSystemPackages(packages) {
  if (process.platform !== 'linux' || process.getuid?.() !== 0) return false
  console.error(`Installing ${packages.join(' and ')} with the system's package manager.`)
  return apt('update') && apt('install', '--yes', ...packages)
}

/** @param {string[]} args */
function apt(...args) {
  // Somebody else may be installing: wait for them.
  const { status } = spawnSync('apt-get', ['--quiet', '-o', 'DPkg::Lock::Timeout=300', ...args], {
    stdio: ['ignore', 2, 2],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  })
  return status === 0
}
