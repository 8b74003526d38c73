import { useEffect } from 'react'
import { fetchViewsAhead } from '../../ui'
import { normalizeMainView } from '../mainView'
import { useWorkbench } from '../workbench/useWorkbench'

/** Once the window stands, fetches the code of all that the person can open. */
export function useViewsAhead(): void {
  const { views } = useWorkbench().slots
  useEffect(() => {
    const hidden = [...views].filter(([view]) => normalizeMainView(view) !== view)
    void fetchViewsAhead({ except: hidden.map(([, View]) => View) })
  }, [views])
}
