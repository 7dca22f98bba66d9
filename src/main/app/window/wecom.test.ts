/*
 * Checks which addresses get a popup. `URL` lower-cases host names, so `OPEN` passes; no popup
 * options count as a refusal.
 */
import { expect, test } from 'vitest';
import { wecomPopup } from './wecom';

test.each([
  ['https://work.weixin.qq.com/wework_admin', true],
  ['https://OPEN.work.weixin.qq.com/', true],
  ['https://work.weixin.qq.com.example/', false],
  ['https://x.work.weixin.qq.com/', false],
  ['work.weixin.qq.com', false],
])('the page may open %s in a window: %s', (url, opens) => {
  expect(wecomPopup!(url)?.mayNavigate(url) ?? false).toBe(opens);
});
