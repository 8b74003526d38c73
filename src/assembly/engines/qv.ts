/** The `qv` engine, and what the desktop shares with it: sessions and checkpoints. */
import { qvFeature } from '../../features/engines/qv'
import { type Checkpoints, createCheckpoints } from '../../lib/engines/qv/checkpoints'
import { createQvLane } from '../../lib/engines/qv/qvLane'
import { memberQvBinAsync } from '../../lib/engines/qv/qvProgram'
import { stateRootIn } from '../../lib/engines/qv/stateFolder'
import type { Areas } from '..'

export interface QvArea {
  checkpoints: Checkpoints
  /** The program's path, or empty. */
  findQv(): Promise<string>
}

export function assembleQv({ application, chat, docs, engines, launch, security, threads }: Areas): QvArea {
  const { env } = launch
  const stateRoot = stateRootIn(launch.home)
  const checkpoints = createCheckpoints(stateRoot, docs.store)
  const findQv = () => memberQvBinAsync({ env, appFolder: launch.appPath })
  qvFeature({ bridge: security.bridge, stateRoot, checkpoints })
  chat.addLane(
    createQvLane({
      env,
      stateRoot,
      findQv,
      chat: chat.turns,
      requests: application.requests,
      programs: engines.programs,
      chatFolder: engines.chatFolder,
      receipts: threads.receipts,
    }),
  )
  return { checkpoints, findQv }
}
