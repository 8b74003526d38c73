import { movesOnShow, type Stage } from './stage'

/** Carries out a key on the stage and returns what it did; undefined if the stage doesn't use the key. */
export function onStageKey(stage: Stage, key: string): 'handled' | 'folded' | 'typed' | undefined {
  const { dialogue } = stage
  const { isFolded, freeText, selected } = dialogue.state.getState()
  if (isFolded) return undefined
  const moves = movesOnShow(stage.state.getState())
  const amongMoves = (index: number) => Math.max(0, Math.min(index, moves.length - 1))
  const choose = (index: number) => moves[index] && stage.chooseOrbMove(moves[index], 'key', index)

  if (key === 'Escape') {
    dialogue.setFolded(true)
    return 'folded'
  }
  if (/^[^\d ]$/u.test(key)) {
    dialogue.setFreeText(freeText + key)
    return 'typed'
  }
  if (key === ' ') dialogue.advance()
  else if (key === 'Enter') dialogue.advance() || choose(amongMoves(selected))
  else if (moves.length === 0) return undefined
  else if (key === 'ArrowDown') dialogue.select(amongMoves(selected + 1))
  else if (key === 'ArrowUp') dialogue.select(amongMoves(selected - 1))
  else if (/^\d$/.test(key) && moves[Number(key) - 1]) choose(Number(key) - 1)
  else return undefined
  return 'handled'
}
