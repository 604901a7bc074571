/** Without ending and counter: "report(1).docx" → "report". */
export const shortNameOf = (name: string): string =>
  name.replace(/(?<=.)\.[^.]+$/s, '').replace(/(?<=.)\(\d+\)$/s, '')
