/**
 * Builds the main process. Node.js takes about as long to find and link a file as to compile 20 KB. By default, a
 * bundler makes a file for every set of modules that two imports share: hundreds. So everything that each start loads
 * is put into a few files in the order of loading, and only the rest is split by use.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { build } from 'rolldown'
import { external } from './bundles.mjs'
import { root } from './root.mjs'

/** The main process answers windows only between two files of the late areas, so none may take long. */
const AREAS_PER_FILE = 4

/** @param {string} dist */
export async function buildMainProcess(dist) {
  /** @type {Map<string, string>} */
  let fileOf = new Map()
  await build({
    cwd: root,
    input: 'src/main.ts',
    platform: 'node',
    external,
    preserveEntrySignatures: 'allow-extension',
    transform: { target: 'node20', define: { __DEVELOPMENT__: 'false' } },
    plugins: [
      {
        name: 'texts',
        load: {
          filter: { id: /\?raw$/ },
          handler: async id => ({ code: await readFile(id.replace('?raw', ''), 'utf8'), moduleType: 'text' }),
        },
      },
      {
        name: 'order of loading',
        buildEnd(error) {
          if (!error) fileOf = filesOfAStart(id => this.getModuleInfo(id))
        },
      },
    ],
    output: {
      dir: dist,
      sourcemap: true,
      comments: false,
      // A single curly quote would make V8 store its whole file with two bytes for each character.
      charset: 'ascii',
      codeSplitting: {
        groups: [{ debugName: 'start', name: id => fileOf.get(id), includeDependenciesRecursively: false }],
      },
    },
  })
}

/**
 * Decides which module goes into which file. Each module goes with the first step that imports it, so a file depends
 * only on earlier ones.
 * @param {(id: string) => import('rolldown').ModuleInfo | null} infoOf
 */
function filesOfAStart(infoOf) {
  /** @param {string} path */
  const source = path => join(root, 'src', path)
  /** @type {Map<string, string>} */
  const fileOf = new Map()
  /** @param {string} file @param {readonly string[]} ids */
  function lay(file, ids = []) {
    for (const id of ids) {
      if (fileOf.has(id)) continue
      fileOf.set(id, file)
      lay(file, infoOf(id)?.importedIds)
    }
  }

  lay('launch', infoOf(source('main.ts'))?.importedIds)
  lay('application', [source('application.ts')])
  infoOf(source('assembly/areas.ts'))?.dynamicallyImportedIds.forEach((area, index) => {
    lay(`lateAreas${Math.floor(index / AREAS_PER_FILE) + 1}`, [area])
  })
  return fileOf
}
