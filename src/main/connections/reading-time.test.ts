import { testReadingTime } from '../../testing/hostile-texts.ts'
import { maskedAddress, maskedArguments } from './masked-secrets.ts'
import { withoutSecrets } from './server-secrets.ts'
import { classifyExternalTool, isPlainToolName } from './tool-kind.ts'
import { nearestNames, quotedInstructions, toolDetails, toolListing } from './tool-listing.ts'
import { renderToolResult } from './tool-result.ts'

testReadingTime({
  'where a tool server is': (text) => [
    maskedArguments([
      '--key',
      text,
      `{"key":${text}`,
      `${text}=`,
      `a=${text}`,
      `https://${text}`,
      `https://a:${text}`,
    ]),
    ...['', 'https://a/?', 'https://a/?a='].map((opening) => maskedAddress(opening + text)),
  ],
  'the tools of a server': (text) => {
    const schema = { properties: { [text]: { type: text }, a: { enum: [text] } }, required: [text] }
    const tool = { name: text, description: text, inputSchema: schema }
    return [
      toolListing('mcp:a', [tool], { query: text }),
      toolListing('mcp:a', [tool], { max: 1_000_000 }),
      toolDetails('mcp:a', tool),
      quotedInstructions(text),
      nearestNames(text, [text, 'a']),
      isPlainToolName(text),
    ]
  },
  'a call of a tool': (text) => [
    classifyExternalTool({ name: text }),
    ...['', 'https:', 'a.', '1.', 'update ', 'update a ', 'create ', 'grant ', 'select ', '/*', '--'].map(
      (opening) =>
        classifyExternalTool(
          { name: 'query', host: 'a.example' },
          { url: `${opening}${text}`, output: `${opening}${text}`, [text]: text },
          'a a a',
        ),
    ),
  ],
  'the result of a tool': (text) => [
    renderToolResult({ content: [{ type: 'resource_link', uri: text, description: text }] }),
    withoutSecrets(text, [text, `Bearer ${text}`, 'aaaaaa']),
  ],
})
