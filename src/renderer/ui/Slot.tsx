import { Component, type ComponentType, type ReactNode } from 'react'

/** Draws what several areas have put in one place. One that fails is left out, and takes nothing else with it. */
export function Slot<Props extends object>({
  items,
  ...props
}: { items: readonly ComponentType<Props>[] } & NoInfer<Props>) {
  return items.map((Item, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the items of a slot never change
    <Isolated key={index}>
      <Item {...(props as Props)} />
    </Isolated>
  ))
}

class Isolated extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false }
  // React tells the console what it was.
  static getDerivedStateFromError = () => ({ hasFailed: true })

  override render() {
    return this.state.hasFailed ? null : this.props.children
  }
}
