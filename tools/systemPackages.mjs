/** Installs programs with the system's package manager. */
import { spawn } from 'node:child_process'

/**
 * Installs packages on Debian and Ubuntu, if we are root, and returns whether that worked. Otherwise the person has to
 * do it.
 * @param {string[]} packages
 */
export async function installSystemPackages(packages) {
  if (process.platform !== 'linux' || process.getuid?.() !== 0) return false
  console.error(`Installing ${packages.join(' and ')} with the system's package manager.`)
  return (await apt('update')) && apt('install', '--yes', ...packages)
}

/**
 * @param {string[]} args
 * @returns {Promise<boolean>}
 */
function apt(...args) {
  // Waits if another program is just installing.
  const child = spawn('apt-get', ['--quiet', '-o', 'DPkg::Lock::Timeout=300', ...args], {
    stdio: ['ignore', 2, 2],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  })
  return new Promise(resolve => {
    child.on('error', () => resolve(false))
    child.on('exit', status => resolve(status === 0))
  })
}
