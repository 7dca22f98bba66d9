// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { FolderListing } from '../../wire';
import { fileDialog } from './fileDialog';

test.each([
  ['', '/home/proposed.md'],
  ['mine', '/home/mine.md'],
])('a file is saved under the name "%s" that was entered before its folder was read', async (typed, saved) => {
  const folder: FolderListing = { path: '/home', entries: [], named: 'proposed.md' };
  const answers: (() => void)[] = [];
  const disk = {
    list: () => new Promise<FolderListing>(resolve => answers.push(() => resolve(folder))),
    createFolder: vi.fn(),
  };
  const answer = vi.fn();
  const filters = [{ name: 'Text', extensions: ['md'] }];
  const request = { id: 1, title: '', texts: {}, kind: 'save' as const, filters, places: [] };
  const { box } = fileDialog({ ...request, start: '/home/proposed.md' }, disk, answer);
  document.body.append(box);
  box.showModal();
  box.querySelector<HTMLInputElement>('.name')!.value = typed;
  box.querySelector('form')!.requestSubmit();
  for (const read of answers) read();
  await vi.waitFor(() => expect(answer).toHaveBeenCalledWith([saved]));
});
