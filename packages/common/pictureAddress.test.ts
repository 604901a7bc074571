/*
 * Sorts each answer of pictureAddress by where the page would load the picture from: the address
 * as given, the separate drawing address, or nowhere. The cases vary both kind and length, since
 * either can decide.
 */
import { expect, it } from 'vitest'
import { drawingAddress } from '#constant/drawings'
import { pictureAddress } from './pictureAddress'

const svg = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`
const growing = svg(`<g id="a">${'<use href="#b"/>'.repeat(30)}</g>`)
/**
 * Over five times the limit of 200,000 signs, yet it comes back unchanged: length does not count
 * for data that is no SVG.
 */
const photo = `data:image/png;base64,${'A'.repeat(1_000_000)}`

it.each([
  ['a web address', 'https://files.example/a.png?size=9', 'same'],
  ['a photo within its address', photo, 'same'],
  [
    'an icon within its address',
    `data:image/svg+xml,${encodeURIComponent(svg('<path d="M0 0h9"/>'))}`,
    'same',
  ],
  ['one that grows', `data:image/svg+xml,${encodeURIComponent(growing)}`, 'drawn apart'],
  ['one that grows, packed', `data:image/svg+xml;base64,${btoa(growing)}`, 'drawn apart'],
  [
    'one that grows, under a name that browsers read',
    `\u0001 da\nta:image/S\tVG+xml;base64,${btoa(growing)}`,
    'drawn apart',
  ],
  ['one of any length', `data:image/svg+xml,${svg('<use/>'.repeat(100_000))}`, 'none'],
  ['a name without a host that would end the browser', '中'.repeat(240_000), 'none'],
])('asks for a picture where the page bears it: %s', (_what, given, where) => {
  const address = pictureAddress(given)
  // An empty answer falls through to 'none'.
  const place =
    address === given ? 'same' : address.startsWith(drawingAddress) ? 'drawn apart' : address || 'none'
  expect(place).toBe(where)
})
