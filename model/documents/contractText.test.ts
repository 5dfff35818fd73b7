import { expect, test } from 'vitest'
import { contractText } from './contractText'

test('all placeholders of a contract are replaced by names, which aren\'t read as formatting', () => {
  const text = '**[BUSINESS_NAME]** and [CLIENT_NAME], [ISSUE_DATE]. Signed [ISSUE_DATE] for [PROJECT_NAME] [x]'
  expect(contractText(text, { client: '*Roy* [ISSUE_DATE]', business: 'Feld & Co', issueDate: 'Jan 05, 2025' }))
    .toBe('**Feld & Co** and \\*Roy\\* \\[ISSUE\\_DATE\\], Jan 05, 2025. Signed Jan 05, 2025 for  [x]')
})
