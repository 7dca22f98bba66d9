/*
 * Checks, from tables of addresses, which hosts bypass the environment's proxy and how DashScope
 * addresses are recognised and rewritten.
 */
import { expect, test } from 'vitest';
import { isDashScopeUrl, rewriteDashScopeAnthropicToOpenAI, shouldUseEnvProxyForProviderBaseUrl } from './endpoints';

// The pairs mark borders: 172.20 lies in the private range from 172.16 to 172.31, 172.32 outside
// it. "10.example.com" only looks like a private address, and text that is no address gets no
// proxy.
test.each([
  ['https://api.example.com/v1', true],
  ['https://10.example.com', true],
  ['http://localhost:1234', false],
  ['http://box.local', false],
  ['http://10.0.0.3:8000/v1', false],
  ['http://172.20.1.1', false],
  ['http://172.32.1.1', true],
  ['http://[::1]:8000', false],
  ['http://[fd00::7]', false],
  ['http://[2001:db8::1]', true],
  ['no address', false],
])('requests to %s go through a proxy: %s', (address, through) =>
  expect(shouldUseEnvProxyForProviderBaseUrl(address)).toBe(through),
);

// Undefined means that the address must not be recognised; rewriting is then not tested.
test.each([
  ['https://dashscope-intl.aliyuncs.com/apps/anthropic', 'https://dashscope-intl.aliyuncs.com/compatible-mode/v1'],
  ['https://coding.dashscope.aliyuncs.com/apps/anthropic', 'https://coding.dashscope.aliyuncs.com/v1'],
  ['https://ws.cn.maas.aliyuncs.com/compatible-mode/x?y', 'https://ws.cn.maas.aliyuncs.com/compatible-mode/v1'],
  ['https://oss.aliyuncs.com/v1', undefined],
  ['https://dashscope.aliyuncs.com.example.com', undefined],
])('%s speaks the OpenAI format at %s', (address, other) => {
  expect(isDashScopeUrl(address)).toBe(other !== undefined);
  if (other) expect(rewriteDashScopeAnthropicToOpenAI(address)).toBe(other);
});
