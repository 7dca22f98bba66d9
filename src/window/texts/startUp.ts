import type { Texts } from './form';

/** Said by the page's start-up screen too, which carries its own copy: no script is loaded by then. */
export const startUpTexts = {
  engineStartingTitle: ['AI 引擎启动中', 'Starting AI engine'],
  loading: ['加载中...', 'Loading...'],
  engineStartingTipLabel: ['小提示', 'Tip'],
  engineStartingTip1: [
    '让 AI 生成 HTML、SVG 或 Mermaid 图表，右侧面板会实时预览效果',
    'Ask AI for HTML, SVG, or Mermaid diagrams — the side panel previews them live',
  ],
  engineStartingTip2: [
    '在「技能」中开启 Word、Excel、PPT 技能，AI 可以直接为你生成办公文档',
    'Enable Word, Excel, and PPT skills in Skills, and AI can generate office documents for you',
  ],
  engineStartingTip3: [
    '用「定时任务」让 AI 在固定时间自动执行例行工作',
    'Use Scheduled Tasks to have AI run routine work automatically at fixed times',
  ],
  engineStartingTip4: [
    '接入微信、飞书、钉钉等聊天工具，在 IM 里随时召唤 AI',
    'Connect WeChat, Feishu, DingTalk and more to summon AI right from your IM apps',
  ],
  engineStartingTip5: [
    '对 AI 说"记住……"，重要信息会写入长期记忆，下次对话自动生效',
    'Tell AI to "remember..." and it saves key facts to long-term memory for future chats',
  ],
  engineStartingTip6: [
    'AI 执行敏感操作前会先请求你的确认，可以放心交给它',
    'AI asks for your approval before sensitive operations, so you stay in control',
  ],
} satisfies Texts;
