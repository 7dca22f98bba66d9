import { AgentId } from '@shared/agents/constants';
import { createTestDatabase } from '@support/database';
import { describe, expect, test } from 'vitest';
import { CoworkStore } from '../store/coworkStore';
import {
  buildSessionDiagnosticsArchiveEntries,
  buildSessionDiagnosticsDefaultFileName,
  readSessionDiagnosticsData,
} from './diagnostics';
import { decodePng, getDefaultExportImageName, normalizeCaptureRect } from './images';

test.each([
  [
    { x: -5.4, y: 2.6, width: 10.6, height: 1 },
    { x: 0, y: 3, width: 11, height: 1 },
  ],
  [{ x: 0, y: 0, width: 0.4, height: 9 }, undefined],
  [{ x: 'a', width: Number.NaN, height: 9 }, undefined],
  [undefined, undefined],
])('the area %j is %j', (rect, area) => {
  expect(normalizeCaptureRect(rect as never)).toEqual(area);
});

test.each([
  ['Talk-2026-01-01.PNG', 'Talk-2026-01-01.PNG'],
  ['../../up', 'up.png'],
  ['C:\\x\\y.png', 'y.png'],
  ['..', 'session-export.png'],
  [undefined, 'session-export.png'],
])('the picture %j is called %j', (wish, name) => {
  expect(getDefaultExportImageName(wish)).toBe(name);
});

test('a picture needs data', () => {
  expect(() => decodePng(' ')).toThrow('Image data is required');
  expect(() => decodePng('!!')).toThrow('Invalid image data');
});

describe('diagnostics', () => {
  test.each([
    ['Quarterly report: draft 2/3', '3f2a9c1e-77b0', 'Quarterly report draft 2 3-3f2a9c1e'],
    ['🎉!', '…', 'session-unknown'],
    ['𠮷'.repeat(50), 'a/../b', `${'𠮷'.repeat(40)}-ab`],
  ])('of %j have a name', (title, id, name) => {
    const now = new Date(2025, 0, 31, 8, 5, 9);
    expect(buildSessionDiagnosticsDefaultFileName(title, id, now)).toBe(
      `crubelai-diagnostics-${name}-20250131-080509.zip`,
    );
  });

  test('hold the session as it is stored', () => {
    const db = createTestDatabase();
    const store = new CoworkStore(db);
    const { id } = store.createSession('Talk', '/code');
    const add = (type: any, content: string, metadata?: any) => store.addMessage(id, { type, content, metadata });
    add('user', 'Hello');
    add('assistant', 'Hm…', { isThinking: true });
    add('tool_result', 'x'.repeat(9));
    add('assistant', 'Hi');
    const data = readSessionDiagnosticsData(db, id)!;
    const exportedAt = new Date(0);
    const entries = buildSessionDiagnosticsArchiveEntries(data, { appVersion: '1', exportedAt });
    const read = (name: string) => JSON.parse(entries.find(entry => entry[0] === name)![1]);
    expect(entries.map(([name]) => name)).toEqual(['manifest.json', ...read('manifest.json').files]);
    expect(read('manifest.json')).toMatchObject({ exportedAt: '1970-01-01T00:00:00.000Z', sessionId: id });
    expect(read('session.json')).toMatchObject({ title: 'Talk', cwd: '/code' });
    expect([read('capsule.json'), read('agent.json')]).toEqual([null, expect.objectContaining({ id: AgentId.Main })]);
    expect(read('stats.json')).toEqual({
      sessionId: id,
      title: 'Talk',
      totalMessages: 4,
      messagesByType: { user: 1, assistant: 2, tool_result: 1 },
      visibleRailMessages: 2,
      maxContentChars: 9,
      maxAssistantContentChars: 3,
      maxToolResultContentChars: 9,
      totalContentChars: 19,
      hasContinuityCapsule: false,
    });
    expect(entries[2]![1].split('\n')).toHaveLength(5);
    expect(readSessionDiagnosticsData(db, 'nobody')).toBeUndefined();
  });
});
