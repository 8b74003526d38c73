import { useEffect } from 'react'
import { useStore } from 'zustand'
import type { NotificationActionPayload } from '../../types'
import { useWorkbench } from '../frame'
import { noticesOf } from './notices'

/** Passes a view, once, the id from the notice that opened it. */
export function useNoticeTarget(view: NotificationActionPayload['view'], show: (id: string) => void): void {
  const { state } = noticesOf(useWorkbench())
  const id = useStore(state, ({ followed }) => (followed?.view === view ? followed?.id : undefined))
  useEffect(() => {
    if (!id) return
    state.setState({ followed: undefined })
    show(id)
  }, [id, show, state])
}
