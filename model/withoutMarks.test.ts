import { expect, test } from 'vitest'
import { withoutMarks } from './withoutMarks'

test.each([
  ['**Done** today, *almost*', 'Done today, almost'],
  ['# Porch\n> 36*60 and 24*36, snake_case_name', 'Porch\n36*60 and 24*36, snake_case_name'],
  ['***Stop!*** See [the plan](https://example.com/a_b_c)', 'Stop! See the plan (https://example.com/a_b_c)'],
  ['- 2 * 3 * 4\n- \\*not included', '- 2 * 3 * 4\n- *not included'],
  [null, ''],
])('removes Markdown: %j becomes %j', (text, words) => expect(withoutMarks(text)).toBe(words))
