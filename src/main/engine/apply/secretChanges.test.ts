/*
 * Checks that placeholders are found in text and nested values, each name once, and that picked
 * variables don't depend on the order of collection.
 */
import { expect, test } from 'vitest';
import { collectReferencedEnvVarNames, pickReferencedSecretEnvVars } from './secretChanges';

test.each([
  [`a \${A_1} b \${A_1}\${B}`, ['A_1', 'B']],
  [{ nested: [{ key: `\${DEEP}` }] }, ['DEEP']],
  [`$PLAIN \${lower} \${}`, []],
  ['', []],
])('%j names %j', (value, names) => expect([...collectReferencedEnvVarNames(value)]).toEqual(names));

test('the order in which secrets were collected does not matter', () => {
  const names = new Set(['A', 'B']);
  const collected: Record<string, string>[] = [
    { B: '2', C: '3', A: '1' },
    { A: '1', B: '2' },
  ];
  const picked = collected.map(env => pickReferencedSecretEnvVars(env, names));
  // Compared as text, because toEqual would ignore the order of keys.
  expect(JSON.stringify(picked[0])).toBe(JSON.stringify(picked[1]));
});
