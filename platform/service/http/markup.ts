/** Text that is part of a page. */
export const escaped = (text: string) => text.replace(/[<>&"]/g, sign => `&#${sign.charCodeAt(0)};`)

/** What a member has written, for clients' lists: some take their texts for markup, others do not. It looks the same in both. */
export const unmarked = (text: string) => text.replaceAll('<', '＜')
