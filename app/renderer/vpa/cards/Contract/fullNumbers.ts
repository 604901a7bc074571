import { shallowReactive } from 'vue'

/** Numbers that the service has told in full, by person; for as long as the page lives. */
export const fullNumbers = shallowReactive(new Map<string, string>())

/** The service hides the middle of a number behind stars. */
export const isComplete = (number: string): boolean => !number.includes('*')
