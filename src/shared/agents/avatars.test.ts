import { expect, test } from 'vitest';
import { AgentAvatarSvg, isDesignedAgentAvatarIcon, normalizeAgentAvatarIcon } from './avatars';

test.each([
  ['agent-avatar-svg:pet', 'pet'],
  ['  agent-avatar-svg:graduation-cap  ', 'graduation-cap'],
  ['agent-avatar-svg:Pet', undefined],
  ['agent-avatar-svg:unicorn', undefined],
  ['agent-avatar-svg:pet:2', undefined],
  ['agent-avatar-svg', undefined],
  ['agent-avatar:pet', undefined],
  ['🐶', undefined],
  [undefined, undefined],
])('%j names the picture %s', (icon, svg) => {
  expect(isDesignedAgentAvatarIcon(icon)).toBe(svg !== undefined);
  expect(normalizeAgentAvatarIcon(icon)).toBe(`agent-avatar-svg:${svg ?? 'crubel'}`);
});

test('offers thirty pictures', () => {
  expect(new Set(Object.values(AgentAvatarSvg)).size).toBe(30);
});
