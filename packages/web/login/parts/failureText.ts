import type { ServiceError } from '#http'

/** What a short message says of a refused request: its reason, and the code that support asks for, if that lacks it. */
export function failureText({ response: { message, code } }: ServiceError): string {
  const note = `(${code})`
  return message.endsWith(note) ? message : message + note
}
