import fs from 'node:fs';
import path from 'node:path';
import { sessionKey, startRuntime } from '@support/runtime';
import { expect, test } from 'vitest';

const SAMPLE = path.join(import.meta.dirname, '../../../tests/support/openclaw.sample.json');

test('the runtime works with a configuration as it is written', async () => {
  const config = JSON.parse(fs.readFileSync(SAMPLE, 'utf8'));
  const runtime = await startRuntime(['Here I am.'], { config });
  try {
    await runtime.request('sessions.patch', { key: sessionKey, model: 'test/model' });
    expect(await runtime.run('Are you there?')).toMatchObject({ state: 'final' });
    expect(runtime.output).toContain('[gateway]');
  } finally {
    await runtime.stop();
  }
});
