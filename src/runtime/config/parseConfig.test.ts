/*
 * Checks which placeholders `parseConfig` fills, what it switches off and which texts it refuses.
 */
import { expect, test } from 'vitest';
import { parseConfig } from './parseConfig';

/**
 * The value of `KEY` looks like a placeholder itself, which shows whether filled text is searched
 * again.
 */
const variables = new Map([
  ['KEY', '${OTHER}'],
  ['OTHER', 'secret'],
]);

test('fills placeholders once, anywhere but in the list of agents, and switches off only what lacks one', () => {
  const { config, notes } = parseConfig(
    JSON.stringify({
      novelty: {},
      gateway: { auth: { token: '${MISSING}' } },
      models: {
        providers: { good: { apiKey: 'Bearer ${KEY}', models: [] }, bad: { apiKey: '${MISSING}', models: [] } },
      },
      mcp: { servers: { tool: { env: { A: '${OTHER}', B: '$OTHER ${other}' } } } },
      plugins: { entries: { stranger: { enabled: true }, acpx: { enabled: false } } },
      agents: { list: [{ id: 'a', name: '${OTHER}' }] },
    }),
    variables,
  );
  expect(config).toMatchObject({
    gateway: { auth: { token: '${MISSING}' } },
    models: { providers: { good: { apiKey: 'Bearer ${OTHER}' } } },
    mcp: { servers: { tool: { env: { A: 'secret', B: '$OTHER ${other}' } } } },
    agents: { list: [{ name: '${OTHER}' }] },
  });
  // `toMatchObject` would accept a leftover `bad`, so the keys are compared exactly.
  expect(Object.keys(config.models!.providers!)).toEqual(['good']);
  expect(notes).toEqual(['provider bad is off: MISSING is not set', 'passed over: novelty']);
});

// The first and the last are no JSON. The other two are, but hold no object at the top.
test.each(['', '[]', '"text"', '{'])('refuses %j', text => expect(() => parseConfig(text, variables)).toThrow());
