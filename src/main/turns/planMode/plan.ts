const OPENING_TAG = /<proposed_plan(?:\s[^>]*)?>/i;
const CLOSING_TAG = /<\/proposed_plan\s*>/i;
const TAGS = new RegExp(`${OPENING_TAG.source}|${CLOSING_TAG.source}`, 'gi');

const MIN_PLAN_CHARS = 220;
const MANY_LINES = 8;
const SOME_LINES = 5;
const SOME_SECTIONS = 3;

/** A heading, or an item of a list. */
const STRUCTURAL_LINE = /^\s*(?:#{1,6}|[-*]|\d+\.)\s/;

const SECTIONS = [
  ['summary', 'overview', '概述', '概览', '摘要', '总览', '目标'],
  ['implementation', 'architecture', '实施', '实现', '技术', '架构'],
  ['changes', '改动', '变更', '页面', '功能', '交互'],
  ['validation', 'verification', '验证', '测试', '验收', '检查'],
  ['assumption', '假设', '前提', '待确认', '问题', '风险'],
];

/** Puts a plan between the tags by which the window recognises it. */
export function ensurePlanModeProposedPlanBlock(text: string): string {
  const trimmed = text.trim();
  const opening = OPENING_TAG.exec(text);
  if (!trimmed || (opening && CLOSING_TAG.test(text.slice(opening.index)))) return text;
  return opening ? `${trimmed}\n</proposed_plan>` : `<proposed_plan>\n${trimmed}\n</proposed_plan>`;
}

/** Tells a plan from a mere preface by its length and its structure. */
export function isPlanModeResponseComplete(text: string): boolean {
  const plan = text.replace(TAGS, '').trim();
  if (plan.length < MIN_PLAN_CHARS) return false;
  const lines = plan.split('\n').filter(line => STRUCTURAL_LINE.test(line)).length;
  const words = plan.toLowerCase();
  const sections = SECTIONS.filter(names => names.some(name => words.includes(name))).length;
  return lines >= MANY_LINES || (lines >= SOME_LINES && sections >= SOME_SECTIONS);
}
