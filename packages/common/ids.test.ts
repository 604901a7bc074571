/*
 * Pins down how ids are told apart by their prefix or by a word in them, and whose pushes count as
 * another member's.
 */
import { expect, it } from 'vitest'
import { isClaw, isTenantAssistant, isFromOtherMember, isRobot, staffIdOf } from './ids'

it.each([
  ['ipa_8001', 'assistant'],
  ['claw_7', 'claw'],
  ['robot_3', 'robot'],
  ['probot', 'robot'],
  ['municipal_news', ''],
  ['ipad_club', ''],
  ['clawfoot', ''],
  ['1001', ''],
  [1001, ''],
  [undefined, ''],
])('tells by the id %s what it stands for', (id, expected) => {
  const kinds = { assistant: isTenantAssistant(id), claw: isClaw(id), robot: isRobot(id) }
  // Kinds that do not fit vanish, so an id that fitted two would give "assistant,robot" and fail.
  const found = Object.entries(kinds).flatMap(([kind, fits]) => (fits ? kind : []))
  expect(found.join()).toBe(expected)
})

it('takes only the prefix from an assistant’s id', () => expect(staffIdOf(' ipa_a_ipa_b')).toBe('a_ipa_b'))

it.each([
  ['1002', true],
  [{ roster: '1002' }, true],
  ['1001.app.elsewhere', true],
  ['1001', false],
  ['ipa_8001', false],
  ['service', false],
])('knows a push of another member: %j', (from, expected) => {
  // The user's id is a number here and the author's a text: they must be compared as texts.
  expect(isFromOtherMember({ from }, 1001)).toBe(expected)
})
