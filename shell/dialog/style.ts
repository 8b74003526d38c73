import { Html } from './html'

/** The look of the shell's own windows: the product's colours, light or dark as the system is. */
export const style = new Html(`
:root {
  color-scheme: light dark;
  --background: light-dark(#fffcf7, #0b0b0d);
  --surface: light-dark(#ffffff, #141417);
  --control: light-dark(#f3ede3, #212126);
  --line: light-dark(#e8e0d3, #2c2c32);
  --ink: light-dark(#221e19, #ededef);
  --ink-2: light-dark(#6a6258, #a1a1aa);
  --accent: light-dark(#d95f17, #f59e0b);
  --on-accent: #17130f;
}

* { box-sizing: border-box; }

body {
  margin: 0;
  background: var(--background);
  color: var(--ink);
  font: 14px / 1.5 -apple-system, "SF Pro Text", system-ui, sans-serif;
  cursor: default;
}

form {
  display: flex;
  flex-direction: column;
  height: 100vh;
  padding: 24px;
  gap: 24px;
}

h1 {
  margin: 0;
  font-size: 17px;
  font-weight: 600;
  line-height: 1.35;
  letter-spacing: -0.01em;
}

.text {
  flex: 1;
  min-height: 0;
  overflow: auto;
  overflow-wrap: anywhere;
  white-space: pre-wrap;
  user-select: text;
}

.text p {
  margin: 8px 0 0;
  color: var(--ink-2);
}

footer {
  display: flex;
  flex-wrap: wrap;
  justify-content: end;
  gap: 8px;
}

button {
  min-width: 88px;
  padding: 6px 16px;
  border: 1px solid var(--line);
  border-radius: 6px;
  background: var(--control);
  color: var(--ink);
  font: inherit;
  font-weight: 500;
}

button[data-default] {
  border-color: transparent;
  background: var(--accent);
  color: var(--on-accent);
}

:focus {
  outline: 2px solid var(--accent);
  outline-offset: 2px;
}
`)
