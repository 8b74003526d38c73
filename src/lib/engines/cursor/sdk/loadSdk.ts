/** Cursor's library is an optional package, large, and loaded for the first turn that needs it. */
import { codeOf, messageOf } from '../../../base/errors'
import { type CursorAgentMaker, CursorSdkStartError } from './cursorSdk'
import { fakeCursorAgent, fakeCursorSdkMode } from './fakeAgent'

/** Below it npm leaves the package out, and the compiled part of a copy would take our whole process down. */
const OLDEST_NODE = '22.13'

export async function loadCursorSdkAgentConstructor(
  env: NodeJS.ProcessEnv,
  nodeVersion = process.versions.node,
): Promise<CursorAgentMaker> {
  if (fakeCursorSdkMode(env)) return fakeCursorAgent(env)
  if (nodeVersion.localeCompare(OLDEST_NODE, 'en', { numeric: true }) < 0)
    throw new CursorSdkStartError(
      `it needs Node.js ${OLDEST_NODE} or newer, and this is ${nodeVersion}. Update Node.js, or pick another engine.`,
    )
  try {
    // biome-ignore lint/suspicious/noTsIgnore: an error only where the package is missing
    // @ts-ignore
    const sdk = await import('@cursor/sdk')
    return sdk.Agent
  } catch (error) {
    const isMissing = codeOf(error) === 'ERR_MODULE_NOT_FOUND'
    throw new CursorSdkStartError(
      isMissing ? "the Cursor SDK is not installed. Run npm install in Nuvro's folder." : messageOf(error),
    )
  }
}
