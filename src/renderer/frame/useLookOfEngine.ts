import { useEffect } from 'react'
import { useChatState } from '../chat/model'
import { useEnginesState } from '../engines'
import { followInterface } from '../look/interfacePalette'
import { usePlace } from './workbench/useWorkbench'

/** The window looks as the person has it for the engine that it talks to. */
export function useLookOfEngine(): void {
  const threadId = usePlace(place => place.threadId)
  const ofChat = useChatState(state => state.backendByThread[threadId])
  const ofNewChats = useEnginesState(state => state.defaults.backend)
  const engine = ofChat ?? ofNewChats
  useEffect(() => followInterface(engine), [engine])
}
