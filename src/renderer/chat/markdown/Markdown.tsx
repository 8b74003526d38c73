import { memo, useMemo } from 'react'
import ReactMarkdown, { type Components, defaultUrlTransform, type Options } from 'react-markdown'
import rehypeSanitize, { defaultSchema } from 'rehype-sanitize'
import remarkGfm from 'remark-gfm'
import { CodeBlock } from './CodeBlock'
import { fencedCode } from './fencedCode'
import { Link } from './Link'
import { keepFileUrl } from './links/linkTargets'
import './markdown.css'
import { markdownBlocks } from './markdownBlocks'
import { Picture } from './Picture'
import { remarkFileLinks } from './remarkFileLinks'
import { remarkLineBreaks } from './remarkLineBreaks'

/** Text of an agent. What has been drawn stays as it is while more text comes. */
export default function Markdown({ text }: { text: string }) {
  const blocks = useMemo(() => markdownBlocks(text), [text])
  return (
    <div className="chat-markdown">
      {blocks.map((block, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: text only grows at its end
        <Block key={at} text={block} />
      ))}
    </div>
  )
}

const Block = memo(({ text }: { text: string }) => {
  const code = fencedCode(text)
  if (code) return <CodeBlock {...code} />
  return (
    <ReactMarkdown
      components={components}
      remarkPlugins={remarkPlugins}
      rehypePlugins={rehypePlugins}
      urlTransform={address => keepFileUrl(address, defaultUrlTransform)}
    >
      {text}
    </ReactMarkdown>
  )
})

const { protocols } = defaultSchema
const remarkPlugins: Options['remarkPlugins'] = [remarkGfm, remarkFileLinks, remarkLineBreaks]
const rehypePlugins: Options['rehypePlugins'] = [
  [
    rehypeSanitize,
    {
      ...defaultSchema,
      protocols: {
        ...protocols,
        href: [...(protocols?.href ?? []), 'file'],
        src: [...(protocols?.src ?? []), 'file'],
      },
    },
  ],
]

const components: Components = {
  a: Link,
  pre({ node }) {
    const code = node?.children[0]
    if (code?.type !== 'element') return null
    const text = code.children.map(child => (child.type === 'text' ? child.value : '')).join('')
    const [name] = Array.isArray(code.properties.className) ? code.properties.className : []
    return (
      <CodeBlock code={text.replace(/\n$/, '')} language={String(name ?? '').replace(/^language-/, '')} />
    )
  },
  // Bullets, bars and columns stand where the language of the text begins.
  ul: ({ node: _, ...list }) => <ul dir="auto" {...list} />,
  ol: ({ node: _, ...list }) => <ol dir="auto" {...list} />,
  blockquote: ({ node: _, ...quote }) => <blockquote dir="auto" {...quote} />,
  table: ({ node: _, ...table }) => (
    <div className="chat-table-scroller" dir="auto">
      <table {...table} />
    </div>
  ),
  img: ({ src, alt }) => <Picture source={typeof src === 'string' ? src : ''} label={alt ?? ''} />,
}
