interface Names { client?: string | null, project?: string | null, business?: string | null, issueDate: string }

/** Replaces placeholders such as [CLIENT_NAME] in a contract. Names are escaped for Markdown: "Roy_&_Sons" stays as it is. */
export function contractText(text: string, { client, project, business, issueDate }: Names) {
  const values: Record<string, string | null | undefined> =
    { CLIENT_NAME: client, PROJECT_NAME: project, BUSINESS_NAME: business, ISSUE_DATE: issueDate }
  return text.replace(/\[(CLIENT_NAME|PROJECT_NAME|BUSINESS_NAME|ISSUE_DATE)\]/g, (_, name) =>
    (values[name] ?? '').replace(/[\\`*_{}[\]()<>#+!|~-]/g, '\\$&'))
}
