import { Html } from './html'

/** The look of the shell's own windows: the product's colours, light or dark as the window is over which they lie. */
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
  --danger: light-dark(#a9473f, #d56d61);
  --selected: light-dark(#fbe3d3, #3d2c10);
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
  scrollbar-width: thin;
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
  margin-top: auto;
}

button, input, select {
  border: 1px solid var(--line);
  border-radius: 6px;
  background: var(--control);
  color: var(--ink);
  font: inherit;
}

button {
  min-width: 80px;
  padding: 6px 14px;
  font-weight: 500;
}

input, select {
  padding: 6px 10px;
  background: var(--surface);
}

button.default {
  border-color: transparent;
  background: var(--accent);
  color: var(--on-accent);
}

label {
  display: flex;
  align-items: center;
  gap: 12px;
}

input { flex: 1; min-width: 0; }

.fields {
  display: grid;
  grid-template-columns: auto 1fr;
  gap: 12px;
}

.files { gap: 16px; }

.files nav {
  display: flex;
  gap: 8px;
}

.files nav button { min-width: 0; }

.files p {
  margin: 0;
  color: var(--danger);
  overflow-wrap: anywhere;
}

.files footer span { flex: 1; }

select[name="entry"] {
  flex: 1;
  min-height: 0;
  padding: 4px;
  scrollbar-width: thin;
}

option {
  --icon: none;
}

option.folder {
  --icon: url("data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 16 16' fill='none' stroke='%238a8378' stroke-width='1.3' stroke-linejoin='round'%3E%3Cpath d='M1.7 12.8V3.2h4.2l1.6 1.9h6.8v7.7z'/%3E%3C/svg%3E");
}

select[name="entry"] option {
  padding: 4px 8px 4px 32px;
  border-radius: 4px;
  background: var(--icon) 8px 50% / 16px no-repeat;
}

/* The browser forces its own colours on selected entries, so a picture and the fill are laid over them. */
select[name="entry"] option:checked {
  background-image: var(--icon), linear-gradient(var(--selected), var(--selected));
  background-position: 8px 50%, 0;
  background-size: 16px, 100%;
  -webkit-text-fill-color: var(--ink);
}

:focus {
  outline: 2px solid var(--accent);
  outline-offset: 2px;
}

:is(input, select):focus { outline-offset: -1px; }
`)
