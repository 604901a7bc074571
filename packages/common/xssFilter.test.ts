// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { xssFilter } from './xssFilter'

it.each([
  ['a<script>alert(1)</script><!-- b -->c', 'ac'],
  ['<b onclick="x" fid="7" class="k">t</b>', '<b fid="7" class="k">t</b>'],
  ['<a href="javascript:x">t</a>', '<a>t</a>'],
  ['<a href="vbscript:x">t</a>', '<a>t</a>'],
  ['<a href="drumlet://x">t</a>', '<a href="drumlet://x">t</a>'],
  ['<a href="data:text/html,x">t</a>', '<a>t</a>'],
  ['<i to=" java\tscript:x">t</i>', '<i>t</i>'],
  ['<img src="data:image/png;base64,AA==">', '<img src="data:image/png;base64,AA==">'],
  ['<iframe srcdoc="x"></iframe>', ''],
])('cleans %s', (markup, expected) => {
  expect(xssFilter(markup)).toBe(expected)
})

it('leaves other values alone', () => {
  expect(xssFilter(undefined)).toBeUndefined()
})
