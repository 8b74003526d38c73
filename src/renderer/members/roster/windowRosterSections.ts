/** Of a long roster only the rows near the viewport are drawn. Spacers stand for the others. */

export const ROW_HEIGHT = 49
const HEADER_HEIGHT = 32
const WINDOWED_FROM = 80
const SPARE_ROWS = 8

export interface RosterSection<Member> {
  title: string
  members: readonly Member[]
}

export function windowRosterSections<Member>(
  sections: readonly RosterSection<Member>[],
  { scrollTop, height }: { scrollTop: number; height: number },
  heightOf: (section: RosterSection<Member>, member: Member) => number = () => ROW_HEIGHT,
): (RosterSection<Member> & { topPad: number; bottomPad: number })[] {
  const isWhole = sections.flatMap(({ members }) => members).length < WINDOWED_FROM || !(height > 0)
  if (isWhole) return sections.map(section => ({ ...section, topPad: 0, bottomPad: 0 }))

  const top = Math.max(0, scrollTop - SPARE_ROWS * ROW_HEIGHT)
  const bottom = Math.max(0, scrollTop) + height + SPARE_ROWS * ROW_HEIGHT
  let offset = 0
  return sections.map(section => {
    const kept = { ...section, members: [] as Member[], topPad: 0, bottomPad: 0 }
    offset += HEADER_HEIGHT
    for (const member of section.members) {
      const rowHeight = Math.max(1, heightOf(section, member))
      if (offset + rowHeight <= top) kept.topPad += rowHeight
      else if (offset >= bottom) kept.bottomPad += rowHeight
      else kept.members.push(member)
      offset += rowHeight
    }
    return kept
  })
}
