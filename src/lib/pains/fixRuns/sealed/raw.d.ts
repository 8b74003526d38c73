declare module '*.sealed.js?raw' {
  const source: string
  export default source
}
