/** Sets variables and attributes on an element, and later restores exactly the original ones. */
export interface InlineValues {
  vars: Record<string, string>
  attrs: Record<string, string>
}

type LayeredElement = Pick<Element, 'getAttribute' | 'setAttribute' | 'removeAttribute'> & {
  style: Pick<CSSStyleDeclaration, 'getPropertyValue' | 'setProperty' | 'removeProperty'>
}

/** Returns a function that replaces the values it has set before. */
export function createInlineLayer(element: LayeredElement): (values: InlineValues) => void {
  const { style } = element
  const showVars = layerOf({
    read: name => style.getPropertyValue(name) || null,
    write: (name, value) => style.setProperty(name, value),
    remove: name => style.removeProperty(name),
  })
  const showAttrs = layerOf({
    read: name => element.getAttribute(name),
    write: (name, value) => element.setAttribute(name, value),
    remove: name => element.removeAttribute(name),
  })
  return ({ vars, attrs }) => {
    showVars(vars)
    showAttrs(attrs)
  }
}

interface Place {
  read(name: string): string | null
  write(name: string, value: string): void
  remove(name: string): void
}

function layerOf({ read, write, remove }: Place) {
  const before = new Map<string, string | null>()
  return (values: Record<string, string>) => {
    for (const [name, value] of before) {
      if (Object.hasOwn(values, name)) continue
      if (value === null) remove(name)
      else write(name, value)
      before.delete(name)
    }
    for (const [name, value] of Object.entries(values)) {
      if (!before.has(name)) before.set(name, read(name))
      write(name, value)
    }
  }
}
