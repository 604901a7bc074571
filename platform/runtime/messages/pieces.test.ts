/*
 * Sends texts through cutting, encoding and joining, and expects each back unchanged.
 */
import { expect, it } from 'vitest'
import { createJoiner, cut, pieceLength } from '#runtime/messages/pieces'

it('carries texts of every length one after the other, in pieces of whole characters', () => {
  const texts = [
    '',
    '+'.repeat(pieceLength),
    '.'.repeat(pieceLength + 1),
    `a${'😀'.repeat(2 * pieceLength)}`,
    '好'.repeat(3 * pieceLength),
  ]
  const pieces = texts.flatMap(cut)
  // The mark comes on top of the text: 16000 characters and one make 16001.
  expect(Math.max(...pieces.map(piece => piece.length))).toBe(pieceLength + 1)
  // Each piece is encoded alone, so a split emoji would come back as replacement characters.
  const arrived = pieces.map(piece => Buffer.from(piece).toString()).map(createJoiner())
  expect(arrived.filter(text => text !== undefined)).toEqual(texts)
})
