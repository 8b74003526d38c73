/** Tells whether this version of Node.js can build and run the application. Any version can read this file. */

/**
 * True from 20.19 and 22.12 on, which the packages that build the page require.
 * @param {string} version
 */
export function isNewEnough(version) {
  const [major = 0, minor = 0] = version.split('.').map(Number)
  return major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)
}

export function ensureNode() {
  const version = process.versions.node
  if (isNewEnough(version)) return
  console.error(
    `Nuvro needs Node.js 20.19, 22.12 or later, and this is ${version}: install a newer one and start again.`,
  )
  process.exit(1)
}
