import { useEffect, useReducer, useRef, useState } from 'react'
import { messageOf } from '../../../lib/base/errors'
import type { Project } from '../../../types'
import { useWorkbench } from '../../frame'
import { saveErrorText } from '../../ui/plainErrorText'
import { windowStorage } from '../../windowStorage'
import { folderSearchReducer, noFolderSearch } from './folderSearchState'

const CONSENT_KEY = 'tarquen:folder-search-consent:v1'
const TYPING_PAUSE_MS = 120
const ASK_AGAIN_MS = 500
/** A folder that never answers mustn't keep the search going for ever. */
const MOST_ASKS = 6

/** Folders on this computer whose names fit the query. Nothing is looked for until the person has agreed. */
export function useFolderSearch(query: string, onAdded: (project: Project) => Promise<void>) {
  const { bridge } = useWorkbench()
  const [state, dispatch] = useReducer(folderSearchReducer, noFolderSearch)
  const [hasAgreed, setAgreed] = useState(() => windowStorage.read(CONSENT_KEY) === '1')
  const attempts = useRef(0)

  useEffect(() => {
    if (!hasAgreed) return
    const attempt = ++attempts.current
    let isWanted = true
    dispatch({ type: 'searchStarted', attempt })
    async function ask(asks: number): Promise<void> {
      if (!isWanted) return
      try {
        const { folders, error = '', pending } = await bridge.searchFolders(query)
        dispatch({ type: 'searchResult', attempt, folders, error })
        if (pending && asks < MOST_ASKS) return void setTimeout(ask, ASK_AGAIN_MS, asks + 1)
      } catch (error) {
        dispatch({ type: 'searchFailed', attempt, message: messageOf(error) })
      }
      dispatch({ type: 'searchFinished', attempt })
    }
    setTimeout(ask, query ? TYPING_PAUSE_MS : 0, 1)
    return () => {
      isWanted = false
    }
  }, [bridge, query, hasAgreed])

  return {
    ...state,
    hasAgreed,

    agree(): void {
      windowStorage.write(CONSENT_KEY, '1')
      setAgreed(true)
    },

    async addFolder(path: string): Promise<void> {
      dispatch({ type: 'addStarted', path, attempt: ++attempts.current })
      try {
        const { project, error } = await bridge.addSuggestedFolder(path)
        if (!project) throw new Error(error || 'Could not add that folder.')
        await onAdded(project)
      } catch (error) {
        dispatch({
          type: 'addFailed',
          message: saveErrorText(error, 'That folder could not be added. Try again.'),
        })
      }
      dispatch({ type: 'addFinished' })
    },
  }
}
