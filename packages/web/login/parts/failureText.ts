import { type ServiceError } from '#http'

/** What a short message says of a refused request: its reason, and the code that support asks for. */
export const failureText = ({ response }: ServiceError) => `${response.message}(${response.code})`
