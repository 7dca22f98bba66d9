/*
 * Decides by fixed patterns whether a memory text reads as a question, a skill instruction or a
 * shell procedure. Whitespace is collapsed first, then one matching pattern is enough to give
 * true. A blank text gives false, so it is not reported as unfit.
 */
import { collapseWhitespace } from '@shared/cowork/text';

const QUESTION_START =
  /^(?:请问|问下|问一下|是否|能否|可否|为什么|为何|怎么|如何|谁|什么|哪|几|多少|要不要|会不会|是不是|能不能|可不可以|行不行|对不对|好不好)/;
const ENGLISH_QUESTION_START =
  /^(?:what|who|why|how|when|where|which|is|are|am|do|does|did|can|could|would|will|should)\b/i;
const QUESTION_INSIDE = /是不是|能不能|可不可以|要不要|会不会|有没有|对不对|好不好/;
const QUESTION_END = /[?？吗么呢嘛]$/;

const SKILL_INSTRUCTION = /^(?:使用|use)\s+[A-Za-z0-9._-]+\s*(?:技能|skill)/i;
const PROCEDURE = [
  /执行以下命令/,
  /run\s+(?:the\s+)?following\s+command/i,
  /\b(?:cd|npm|pnpm|yarn|node|python|bash|sh|git|curl|wget)\b/i,
  /\$[A-Za-z_]/,
  /&&/,
  /--[A-Za-z0-9-]/,
  /\/tmp\//i,
  /\.(?:sh|bat|ps1)\b/i,
];

/** Whether the text is a question. */
function isQuestionLikeMemoryText(text: string): boolean {
  // Closing full stops and exclamation marks must go first, because QUESTION_END looks at the last
  // character: 喜欢安静吗！ ends in 吗 once the mark is gone.
  const plain = collapseWhitespace(text)
    .replace(/[。！!]+$/, '')
    .trim();
  if (!plain) return false;
  return [QUESTION_START, ENGLISH_QUESTION_START, QUESTION_INSIDE, QUESTION_END].some(form => form.test(plain));
}

/** Whether the text is a command, an instruction or a question instead of a fact about the user. */
export function shouldAutoDeleteMemoryText(text: string): boolean {
  const plain = collapseWhitespace(text);
  if (!plain) return false;
  return SKILL_INSTRUCTION.test(plain) || PROCEDURE.some(form => form.test(plain)) || isQuestionLikeMemoryText(plain);
}
