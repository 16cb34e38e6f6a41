/** A script that is sent into a page: imported as its text. */
declare module '*.page.js' {
  const text: string
  export default text
}
