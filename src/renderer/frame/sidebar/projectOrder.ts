export interface DropTarget {
  targetId: string
  position: 'before' | 'after'
}

/** Where a project would land that is let go at this height. Between two rows there is no target. */
export function projectDropTarget(
  rows: readonly { id: string; top: number; bottom: number }[],
  y: number,
): DropTarget | undefined {
  const [first, last] = [rows[0], rows.at(-1)]
  if (!first || !last) return undefined
  const row =
    y <= first.top ? first : y >= last.bottom ? last : rows.find(({ top, bottom }) => y >= top && y <= bottom)
  return row && { targetId: row.id, position: y < (row.top + row.bottom) / 2 ? 'before' : 'after' }
}

export function orderAfterDrop(
  ids: readonly string[],
  movedId: string,
  { targetId, position }: DropTarget,
): string[] {
  const others = ids.filter(id => id !== movedId)
  const at = others.indexOf(targetId)
  return at < 0 ? [...ids] : others.toSpliced(position === 'before' ? at : at + 1, 0, movedId)
}
