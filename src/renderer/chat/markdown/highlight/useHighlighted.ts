import { useEffect, useRef, useState } from 'react'
import { highlight } from './highlight'
import type { Token } from './tokens'

/** Colours help to read code, not to read a dump. */
const LONGEST_CODE = 100_000
const MOST_REMEMBERED = 200

interface Code {
  code: string
  language: string
}

interface HighlightedCode extends Code {
  tokens: Token[]
}

/** Code that has gone out of view and comes back has its colours at once. */
const remembered = new Map<string, HighlightedCode>()

/** The colours of the code as far as they are known: while it grows, those of its beginning. */
export function useHighlighted(code: string, language: string): Token[] {
  const [known, setKnown] = useState(() => remembered.get(keyOf({ code, language })))
  const [colour] = useState(() => colourLatest(setKnown))
  const last = useRef(known)

  useEffect(() => {
    last.current = known
    if (known?.code !== code || known.language !== language) void colour({ code, language })
  }, [code, language, known, colour])
  useEffect(() => () => remember(last.current), [])

  return known?.language === language && code.startsWith(known.code) ? known.tokens : []
}

/** Sends one request at a time, each for the latest code. */
function colourLatest(show: (highlighted: HighlightedCode) => void) {
  let wanted: Code
  let isAsking = false
  return async function colour(latest: Code): Promise<void> {
    wanted = latest
    if (isAsking) return
    isAsking = true
    let asked: Code | undefined
    while (asked !== wanted) {
      asked = wanted
      const isWorthIt = asked.language && asked.code.length <= LONGEST_CODE
      const tokens = isWorthIt && (await highlight(asked.code, asked.language))
      if (tokens) show({ ...asked, tokens })
    }
    isAsking = false
  }
}

const keyOf = ({ code, language }: Code) => `${language}\n${code}`

function remember(highlighted: HighlightedCode | undefined): void {
  if (!highlighted) return
  remembered.set(keyOf(highlighted), highlighted)
  if (remembered.size > MOST_REMEMBERED) remembered.delete(remembered.keys().next().value!)
}
