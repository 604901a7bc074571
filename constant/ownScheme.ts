const testStages = ['daily', 'test', 'pre']

/** Of the links that call the client. */
export const schemeOf = (stage: string): string => (testStages.includes(stage) ? 'zeq-alpha' : 'zeq')

/** Of whatever stage. */
export const isSchemeLink = (text: string): boolean => /^zeq(-alpha)?:\/\//i.test(text)
