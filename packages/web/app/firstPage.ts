/** Where a signed-in user begins: the conversations, with none of them open. */
export const firstPage = '/main/im/0/0/0'
