import { collapseWhitespace } from '../text';

const CHINESE_REQUESTS = [
  '(?:按照|按|依照|根据)(?:这个|该|上述|上面|前面|之前|刚才的|刚才|已有|已定)?计划来?(?:实现|执行|开发|编码|落地|开始|做)',
  '(?:开始|直接|立即|继续)(?:按计划)?(?:实现|执行|开发|编码|落地)',
  '(?:实现|执行|落实|落地)(?:这个|该|上述|上面|前面|之前|已有|已定)?计划',
].join('|');

const ENGLISH_REQUESTS = [
  '\\b(?:implement|execute|build|apply) (?:(?:the|this|that|approved|above) )?plan\\b',
  '\\b(?:start|begin|proceed with|go ahead with) (?:the )?implementation\\b',
  '\\bgo ahead(?: and)? (?:implement|build|execute)\\b',
].join('|');

const REQUEST = new RegExp(
  `${CHINESE_REQUESTS}|${ENGLISH_REQUESTS}|^(?:please )?(?:implement|execute|build) it\\b`,
  'i',
);
const REFUSED_REQUEST = new RegExp(
  `(?:不要|不|别|勿)(?:${CHINESE_REQUESTS})|\\b(?:not|don['’]t|never) (?:${ENGLISH_REQUESTS})`,
  'gi',
);
const GO_ON = '实现|执行|开始|开发|编码|落地|做';
/** Several verbs in a row count as one, so that "不要开始做" negates both. */
const PLAN_IS_FINE_GO_ON = new RegExp(`计划(?:没问题|可以|通过|确认|批准).*(?<!不要|不|别|勿|${GO_ON})(?:${GO_ON})`);

/** Whether the user's message approves the proposed plan. "Do not implement the plan yet" does not. */
export function isPlanImplementationApproval(prompt: string): boolean {
  // Remove negated requests first: "不要继续按计划执行" contains a shorter request without a negation directly before it.
  const text = collapseWhitespace(prompt).replace(REFUSED_REQUEST, ' ');
  return REQUEST.test(text) || PLAN_IS_FINE_GO_ON.test(text);
}
