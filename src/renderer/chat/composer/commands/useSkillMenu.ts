import { type Dispatch, useEffect, useMemo, useRef, useState } from 'react'
import { useStableCallback } from '../../../ui'
import type { ComposerAction, ComposerState } from '../composerState'
import type { Skills } from './skills'
import { BUILT_IN_COMMANDS, matchingCommands, type SlashCommand, slashQuery } from './slashCommands'

export interface SkillMenuInputs {
  /** What stands in the text box. The menu is open as long as that is a slash word being typed. */
  text: string
  projectPath: string
  skills: Skills
  list: ComposerState['list']
  tell: Dispatch<ComposerAction>
}

/** The text box keeps the focus and names the highlighted row by its id. */
export const skillRowId = (menuId: string, index: number): string => `${menuId}-${index}`

const noCommands: SlashCommand[] = []

export function useSkillMenu({ text, projectPath, skills, list, tell }: SkillMenuInputs) {
  const query = slashQuery(text)
  const isOpen = query !== undefined
  const commands = useMemo(
    () => (isOpen ? matchingCommands([...BUILT_IN_COMMANDS, ...list.commands], query) : noCommands),
    [isOpen, query, list.commands],
  )
  // Only valid for these `commands`: another list begins at its first row.
  const [highlight, setHighlight] = useState({ commands, index: 0 })
  const activeIndex = highlight.commands === commands ? highlight.index : 0

  const attempts = useRef(0)
  const load = useStableCallback(async (refresh: boolean) => {
    const attempt = ++attempts.current
    tell({ type: 'loadList', attempt })
    try {
      const path = projectPath || (await skills.resolveProjectPath())
      tell({ type: 'listReady', attempt, commands: await skills.listCommands(path, refresh) })
    } catch (error) {
      tell({ type: 'listFailed', attempt, message: (error as Error).message })
    }
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: another project has other skills
  useEffect(() => tell({ type: 'resetList' }), [projectPath, tell])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another project has other skills
  useEffect(() => {
    if (isOpen) void load(false)
  }, [isOpen, projectPath, load])

  return {
    isOpen,
    commands,
    activeIndex,
    highlight(index: number): void {
      const nearest = Math.max(0, Math.min(index, commands.length - 1))
      if (nearest !== activeIndex) setHighlight({ commands, index: nearest })
    },
    retry: () => load(true),
  }
}
