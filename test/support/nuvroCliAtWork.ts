/** The product's command-line tool as the application finds and starts it, with the stand-in in its place. */
import { createProcessCapture } from '../../src/lib/base/process/runProcessCapture'
import { createNuvroCli } from '../../src/lib/productCli/nuvroCli'
import { fakeNuvro } from '../fakes/nuvro/fakeNuvro'
import { trustedFolder } from './trustedFolder'

export function nuvroCliAtWork(home: string, folderTrust = trustedFolder) {
  const tool = fakeNuvro()
  const env = { PATH: process.env.PATH, ...tool.env }
  const settings = { nuvroCliCheckout: '', workspaceFolder: '' }
  const findNodeBinaryAsync = async () => process.execPath
  const nuvroCli = createNuvroCli({
    ...{ home, env, settings, folderTrust },
    appFolder: home,
    findNodeBinaryAsync,
  })
  const runProcessCapture = createProcessCapture({
    ...nuvroCli,
    defaultSpawnCwdAsync: async cwd => cwd ?? home,
  })
  return { tool, env, settings, nuvroCli, runProcessCapture }
}
