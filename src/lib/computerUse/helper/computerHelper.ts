/** A released application brings the helper with it and never compiles. A checkout builds it at its first use. */
import { join } from 'node:path'
import type { Machine } from '../../base/machine'
import { buildComputerHelper, HELPER_NAME, HELPER_OUTPUT } from './buildComputerHelper'
import { createHelperRunner, type RunHelper } from './helperRunner'

export interface ComputerHelperNeeds {
  machine: Machine
  appRoot: string
  isReleased: boolean
}

export function createComputerHelper({ machine, appRoot, isReleased }: ComputerHelperNeeds): RunHelper {
  const ownPath = resolveHelperPath(appRoot, isReleased)
  const helperPath = machine.program(ownPath)
  const run = createHelperRunner({ helperPath })
  // A stand-in machine has a helper of its own.
  if (isReleased || helperPath !== ownPath) return run

  let build: Promise<unknown> | undefined
  return async request => {
    build ??= buildComputerHelper({ machine, root: appRoot }).catch(error => {
      build = undefined
      throw error
    })
    await build
    return run(request)
  }
}

const resolveHelperPath = (appRoot: string, isReleased: boolean): string =>
  join(appRoot, isReleased ? `resources/computer-helper/${HELPER_NAME}` : HELPER_OUTPUT)
