import { build } from 'esbuild'

/**
 * Finds modules that wait for each other while they load, so that one of them finds the other's exports missing.
 * Imports of types and `import()` don't wait.
 * @param {string} folder
 * @param {string[]} modules paths from that folder
 * @returns {Promise<string[][]>} each circle from its first module back to it
 */
export async function importCircles(folder, modules) {
  const { metafile } = await build({
    stdin: { contents: modules.map(file => `import './${file}'`).join('\n'), resolveDir: folder },
    absWorkingDir: folder,
    bundle: true,
    write: false,
    metafile: true,
    format: 'esm',
    platform: 'node',
    packages: 'external',
    logLevel: 'error',
    plugins: [onlyCode],
  })
  /** @type {string[][]} */
  const circles = []
  const done = new Set()
  /** @type {(file: string, way: string[]) => void} */
  const follow = (file, way) => {
    if (done.has(file)) return
    if (way.includes(file)) return void circles.push([...way.slice(way.indexOf(file)), file])
    for (const { path, kind } of metafile.inputs[file]?.imports ?? [])
      if (kind === 'import-statement') follow(path, [...way, file])
    done.add(file)
  }
  for (const file of modules) follow(file, [])
  return circles
}

/** @type {import('esbuild').Plugin} */
const onlyCode = {
  name: 'only code',
  setup: build =>
    build.onResolve({ filter: /\.(css|html|md|png|svg|webp|jpg|woff2|wasm|wav|mp3|glb)$|\?/ }, () => ({
      external: true,
    })),
}
