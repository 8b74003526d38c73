import { useEffect, useState } from 'react'

/** A picture on this computer as an image address; nothing until it is there, and where the window may not read it. */
export function useLocalPicture(path: string | null): string | undefined {
  const [loaded, setLoaded] = useState<{ path: string; address: string }>()
  useEffect(() => {
    if (!path) return
    let isWanted = true
    readPicture(path).then(address => {
      if (address && isWanted) setLoaded({ path, address })
    })
    return () => {
      isWanted = false
    }
  }, [path])
  return loaded?.path === path ? loaded?.address : undefined
}

const readPicture = async (path: string) => window.tarquen?.readImagePreview(path).catch(() => null)
