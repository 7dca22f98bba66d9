const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** Prevents a text from closing or opening a tag of a prompt. */
export const escapeXmlText = (text: string) => text.replace(/[&<>]/g, character => ENTITIES[character]!);

/** For a value in quotation marks, which stays on its line. */
export const escapeXmlAttribute = (text: string) =>
  text.replace(/\s+/g, ' ').replace(/[&<>"]/g, character => ENTITIES[character]!);
