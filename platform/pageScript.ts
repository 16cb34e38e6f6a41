/** Calls the function that a `.page.js` file exports, as a text that a page can run. */
export function pageScript(file: string, ...values: unknown[]): string {
  const declaration = /^export default (?=function (\w+))/m
  const name = declaration.exec(file)?.[1]
  const call = `${name}(${values.map((value) => JSON.stringify(value)).join()})`
  return `(() => {\n${file.replace(declaration, '')}\nreturn ${call}\n})()`
}
