/** Text as agents write it: markdown with tables and coloured code, and the links in it. */
export { CopyButton } from './CopyButton'
export { chatLinkClickHandler, LINK_FAILED } from './links/chatLinkClickHandler'
export { keepFileUrl, localFilePathFromHref, markdownLinkPath } from './links/linkTargets'
export { resolveMarkdownLink } from './links/resolveMarkdownLink'
export { loadMarkdown, MarkdownText, PlainText } from './MarkdownText'
export { useLocalPicture } from './useLocalPicture'
