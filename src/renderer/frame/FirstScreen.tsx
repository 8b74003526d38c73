import { useEffect, useState, useSyncExternalStore } from 'react'
import { readThemePreference } from '../theme/themePreference'
import './firstScreen.css'

const messages = {
  connecting: 'Starting…',
  connected: 'Nuvro is ready.',
  failed: 'This window can’t reach Nuvro. Close it and start Nuvro again.',
}

/** What a window shows as long as there is no screen to open: where it is, and whether Nuvro answers. */
export function FirstScreen() {
  const folder = useSyncExternalStore(watchTitle, () => document.title).replace(/ - Nuvro$/, '')
  const connection = useConnection()
  return (
    <main className="first-screen">
      <h1>{folder || 'Nuvro'}</h1>
      <p role="status" data-connection={connection}>
        {messages[connection]}
      </p>
    </main>
  )
}

/** The main process names the window after the project folder. */
function watchTitle(onChange: () => void) {
  const observer = new MutationObserver(onChange)
  observer.observe(document.head, { childList: true, subtree: true, characterData: true })
  return () => observer.disconnect()
}

/** Asks for the window's background in the person's theme: the first thing that a page has to say. */
function useConnection() {
  const [connection, setConnection] = useState<keyof typeof messages>('connecting')
  useEffect(() => {
    const asked = window.tarquen?.setThemePreference(readThemePreference())
    Promise.resolve(asked ?? Promise.reject()).then(
      () => setConnection('connected'),
      () => setConnection('failed'),
    )
  }, [])
  return connection
}
