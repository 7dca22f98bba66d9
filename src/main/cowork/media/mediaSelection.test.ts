import { createTestDatabase } from '@support/database';
import { afterEach, expect, test } from 'vitest';
import {
  mediaSelectionBySession,
  normalizeMediaSelectionState,
  resolveMediaSelectionForSession,
} from './mediaSelection';

afterEach(() => mediaSelectionBySession.clear());

test('takes the selection of the nearest parent whose turn runs', () => {
  const db = createTestDatabase();
  const add = db.prepare('INSERT INTO cowork_sessions (id, parent_session_id) VALUES (?, ?)');
  add.run('0', null);
  for (let index = 1; index <= 16; index++) add.run(String(index), String(index - 1));
  add.run('loop', 'loop');
  mediaSelectionBySession.set('0', { mode: 'image' });
  mediaSelectionBySession.set('loop', { mode: 'none' });
  expect(resolveMediaSelectionForSession(db, ' 15 ')?.mode).toBe('image');
  expect(['16', 'loop', 'unknown', undefined].map(id => resolveMediaSelectionForSession(db, id))).toEqual([
    undefined,
    undefined,
    undefined,
    undefined,
  ]);
});

test('names the models as the service knows them', () => {
  expect(normalizeMediaSelectionState({ mode: 'video', videoModelId: ' happyhorse-1.1 ' })).toMatchObject({
    videoModelId: 'HappyHorse-1.1',
    modelName: 'HappyHorse-1.1',
  });
  expect(normalizeMediaSelectionState({ mode: 'auto', modelId: ' ', modelName: 'Kept' })).toMatchObject({
    modelId: undefined,
    modelName: 'Kept',
  });
});
