/** The look of the product's own menus: in the document's colours if it defines any, else in the standard ones. */
export const style = `
:host { all: initial !important; }

dialog {
  width: 100vw;
  max-width: none;
  height: 100vh;
  max-height: none;
  margin: 0;
  padding: 0;
  border: 0;
  background: none;
  color: var(--ink, light-dark(#221e19, #ededef));
  font: 13px / 20px -apple-system, "SF Pro Text", system-ui, sans-serif;
  cursor: default;
  user-select: none;
}

::backdrop { background: none; }
:focus { outline: none; }

[role="menu"] {
  position: fixed;
  top: 0;
  left: 0;
  box-sizing: border-box;
  width: max-content;
  min-width: 160px;
  max-width: min(400px, 100vw - 8px);
  max-height: calc(100vh - 8px);
  padding: 4px;
  overflow: hidden auto;
  scrollbar-width: thin;
  border-radius: 8px;
  background: var(--surface, light-dark(#ffffff, #1b1b1f));
  box-shadow:
    0 0 0 1px var(--line, light-dark(#e8e0d3, #2c2c32)),
    0 4px 12px light-dark(#3c2a1414, #0000004d),
    0 16px 40px light-dark(#3c2a141f, #00000066);
}

[role="menuitem"] {
  display: flex;
  align-items: center;
  gap: 32px;
  padding: 4px 8px;
  border-radius: 5px;
}

.highlighted { background: var(--surface-hover, light-dark(#f3ede3, #2c2c32)); }
[aria-disabled] { opacity: 0.5; }

span {
  flex: 1;
  overflow: hidden;
  text-overflow: ellipsis;
  white-space: pre;
}

kbd, [aria-haspopup]::after { color: var(--ink-2, light-dark(#6a6258, #a1a1aa)); }
kbd { font: inherit; font-size: 12px; }

[aria-haspopup]::after {
  content: "";
  width: 5px;
  height: 5px;
  margin-right: 2px;
  border: solid;
  border-width: 1.5px 1.5px 0 0;
  rotate: 45deg;
}

[role="separator"] {
  height: 1px;
  margin: 4px 8px;
  background: var(--line, light-dark(#e8e0d3, #2c2c32));
}

@media (forced-colors: active) {
  [role="menu"], .highlighted { outline: 1px solid; }
}
`
