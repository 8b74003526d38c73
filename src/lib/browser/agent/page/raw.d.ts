declare module '*.page.js?raw' {
  const source: string
  export default source
}
