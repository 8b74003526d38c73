/** The stylesheets that travel inside an exported document. Paper is white whatever the window looks like. */
import cardsCss from '../../apps/screen/cards/cards.css?inline'

export const PAPER = {
  ink: '#1f1c17',
  muted: '#6b665c',
  line: '#ddd6ca',
  track: '#ece7dd',
  tint: '#f7f4ee',
  amber: '#e0a93d',
}

/** Data cards keep their own stylesheet; these are the theme's variables that it reads. */
const CARD_CSS = `
.doc {
  --ink: ${PAPER.ink}; --ink-2: ${PAPER.muted}; --line: ${PAPER.line}; --grid-line: ${PAPER.track}; --surface: #fff;
  --surface-control: ${PAPER.tint}; --surface-hover-strong: ${PAPER.track}; --radius-card: 12px; --control: 28px;
  --space-1: 4px; --space-2: 8px; --space-3: 12px; --space-4: 16px; --space-8: 32px;
  --text-caption: 12px; --text-small: 13px; --text-title: 28px; --leading-small: 1.45;
}
${cardsCss}
td .apps-dot { margin-right: 6px; }
[data-fleet-table] { table-layout: fixed; }`

export const DOC_PRINT_CSS = `
@page { size: A4; margin: 1.6cm; }
* { box-sizing: border-box; -webkit-print-color-adjust: exact; print-color-adjust: exact; }
body {
  margin: 0; background: #fff; color: ${PAPER.ink}; overflow-wrap: break-word;
  font: 15px/1.7 system-ui, -apple-system, "Segoe UI", Helvetica, Arial, sans-serif;
}
.doc { max-width: 720px; margin: 0 auto; }
.doc > :first-child, [data-md-col] > :first-child { margin-top: 0; }
h1, h2, h3, h4, h5, h6 {
  margin: 1.4em 0 0.4em; font-weight: 700; line-height: 1.25; letter-spacing: -0.01em; break-after: avoid;
}
h1 { font-size: 28px; }
h2 { font-size: 22px; }
h3 { font-size: 18px; }
h4 { font-size: 16px; }
h5, h6 { font-size: 14px; color: ${PAPER.muted}; }
p, ul, ol { margin: 0.5em 0; }
ul, ol { padding-left: 1.5em; }
li { margin: 0.2em 0; }
blockquote {
  margin: 0.8em 0; padding-left: 1em; border-left: 3px solid ${PAPER.amber}; color: ${PAPER.muted}; font-style: italic;
}
pre, code { font-family: ui-monospace, Menlo, Consolas, monospace; }
pre {
  padding: 12px 14px; overflow-x: auto; border: 1px solid ${PAPER.line}; border-radius: 8px; background: ${PAPER.tint};
  font-size: 13px; line-height: 1.55;
}
:not(pre) > code { padding: 0.1em 0.35em; border-radius: 4px; background: ${PAPER.tint}; font-size: 0.92em; }
table { width: 100%; margin: 0.8em 0; border-collapse: collapse; font-size: 13px; }
th, td { padding: 6px 10px; border: 1px solid ${PAPER.line}; vertical-align: top; }
:is(th, td):not([align]) { text-align: left; }
th { background: ${PAPER.tint}; font-weight: 600; }
tr, img, .apps-card { break-inside: avoid; }
img, svg:not(svg svg) { max-width: 100%; height: auto; }
hr { margin: 1.4em 0; border: 0; border-top: 1px solid ${PAPER.line}; }
a { color: #b07d12; text-decoration: underline; }
[data-md-block] { margin: 0.8em 0; }
[data-md-block-card] { color: ${PAPER.muted}; font-size: 13px; }
[data-md-cols] { display: grid; grid-auto-flow: column; grid-auto-columns: 1fr; gap: 20px; margin: 0.8em 0; }
[data-md-cols] > * { min-width: 0; }
[data-md-block-generate], [data-md-block-prompt]:empty, [data-md-block-kind], .md-interactive-chip { display: none; }
[data-md-task-item] { list-style: none; }
[data-md-task] {
  width: 1em; height: 1em; margin: 0 0.4em 0 -1.4em; font: inherit; vertical-align: -0.12em; accent-color: #b07d12;
  pointer-events: none;
}
/* The transform keeps what the markup would lay over the whole page inside its block, as in the editor. */
[data-md-html] { min-height: 1lh; transform: translate(0); }
[data-md-html-live] { margin: 1em 0; }
[data-md-html-live] iframe { width: 100%; border: 0; border-radius: 12px; background: ${PAPER.ink}; }
[data-md-widget-b64]:empty::before {
  content: "Interactive widget — view online"; display: block; padding: 20px; border: 1px dashed ${PAPER.line};
  border-radius: 12px; color: ${PAPER.muted}; font-size: 13px; text-align: center;
}
@media screen { body { padding: 48px 24px; } }
@media print { pre { overflow: visible; white-space: pre-wrap; overflow-wrap: anywhere; } }
${CARD_CSS}`

export const SLIDE_PRINT_CSS = `
@page { size: 13.333in 7.5in; margin: 0; }
body { font-size: 20px; line-height: 1.55; }
.doc { max-width: none; margin: 0; }
section.slide {
  display: flex; flex-direction: column; justify-content: center; min-height: 7.3in; padding: 0.7in 1in;
  box-decoration-break: clone;
}
section.slide:not(:last-child) { break-after: page; }
section.slide > :first-child { margin-top: 0; }
img { width: auto; max-width: 100%; max-height: 4.6in; object-fit: contain; }
table, pre { font-size: 16px; }
h1 { font-size: 40px; }
h2 { font-size: 32px; }
h3 { font-size: 25px; }
h4, h5, h6 { font-size: 20px; }
`
