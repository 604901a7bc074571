interface Card {
  data: { modelID: number | string; data: object }
}

/** A question that is one of these words is answered with a card. */
const cards: Record<string, Card['data']> = {
  天气: {
    modelID: 117,
    data: {
      text: '北京今天晴',
      showData: { minTemp: '-4', maxTemp: '6', city: '北京', weatherDescription: '晴' },
    },
  },
}

export const cardFor = (question: string): Card | undefined => {
  const word = question.trim()
  return Object.hasOwn(cards, word) ? { data: cards[word]! } : undefined
}
