/** Nothing for a text that is no XML. */
export function parseXml(text: string): XMLDocument | undefined {
  const document = new DOMParser().parseFromString(text, 'application/xml');
  return document.getElementsByTagName('parsererror').length > 0 ? undefined : document;
}

export const serializeXml = (document: XMLDocument): string => new XMLSerializer().serializeToString(document);
