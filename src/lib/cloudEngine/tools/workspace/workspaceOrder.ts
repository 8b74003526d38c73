const SOURCE_EXTENSIONS =
  /\.(?:[cm]?[jt]sx?|py|go|rs|[ch](?:pp)?|java|kt|swift|rb|php|sh|s?css|html|vue|svelte)$/i
const DOCUMENT_EXTENSIONS = /\.(?:mdx?|txt|rst)$/i

let collator: Intl.Collator | undefined

/** Source before other files before documents, shallow before deep: an answer that is cut keeps what matters most. */
export function inWorkspaceOrder<Item>(
  items: readonly Item[],
  pathOf: (item: Item) => string = String,
): Item[] {
  collator ??= new Intl.Collator()
  const { compare } = collator
  const compareWorkspacePaths = (a: Place, b: Place) =>
    a.kind - b.kind || a.depth - b.depth || compare(a.path, b.path)
  return items
    .map(item => ({ item, ...placeOf(pathOf(item)) }))
    .sort(compareWorkspacePaths)
    .map(({ item }) => item)
}

type Place = ReturnType<typeof placeOf>

const placeOf = (path: string) => ({
  path,
  kind: SOURCE_EXTENSIONS.test(path) ? 0 : DOCUMENT_EXTENSIONS.test(path) ? 2 : 1,
  depth: path.split('/').length,
})
