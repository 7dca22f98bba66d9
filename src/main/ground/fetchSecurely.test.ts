import { expect, test, vi } from 'vitest';
import { fetchSecurely } from './fetchSecurely';
import { setLanguage } from './i18n';

setLanguage('en');

const pages: Record<string, Response> = {
  'https://a.example/': new Response('here'),
  'http://127.0.0.1:8/': new Response('local'),
  'https://a.example/moved': new Response(null, { status: 302, headers: { location: '/' } }),
  'https://a.example/down': new Response(null, { status: 302, headers: { location: 'http://a.example/' } }),
  'https://a.example/loop': new Response(null, { status: 302, headers: { location: 'loop' } }),
};

test.each([
  ['https://a.example/', 'here'],
  ['https://a.example/moved', 'here'],
  ['http://127.0.0.1:8/', 'local'],
  ['http://a.example/', 'a.example can only be reached over https.'],
  ['https://a.example/down', 'a.example can only be reached over https.'],
  ['https://a.example/loop', 'a.example leads from one address to the next without end.'],
  ['https://store.invalid/', 'This service is not available yet'],
  ['file:///etc/passwd', ' can only be reached over https.'],
])('%s: %s', async (url, outcome) => {
  const fetch = vi.fn(async (asked: string) => pages[asked]!.clone());
  const answer = fetchSecurely(fetch, url).then(found => found.text());
  await expect(answer.catch(error => error.message)).resolves.toBe(outcome);
});
