/** The colours of a card's head: two ellipses, each a gradient. */
export const colorMap = {
  gray: { S1LColor: '#DDE2EB', S1RColor: '#D8DFEC', S2LColor: '#DAE0EC', S2RColor: '#E1E5ED' },
  pink: { S1LColor: '#FEF5F5', S1RColor: '#FFEAE7', S2LColor: '#FFEBEB', S2RColor: '#FEE7F5' },
  orange: { S1LColor: '#FCF0E8', S1RColor: '#FEEBD2', S2LColor: '#FDE9D7', S2RColor: '#FCF0E8' },
  green: { S1LColor: '#F5FEFA', S1RColor: '#D1F4E3', S2LColor: '#D6F2E6', S2RColor: '#F5FEFB' },
  purple: { S1LColor: '#F5F6FE', S1RColor: '#E6E7FD', S2LColor: '#E6E7FF', S2RColor: '#E7E8F4' },
} as const

/**
 * Taken from the keys of colorMap, so a colour added to the table or removed from it changes this
 * type too, and the two cannot drift apart.
 */
export type CardColour = keyof typeof colorMap
