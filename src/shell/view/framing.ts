export interface Header {
  name: string;
  value: string;
}

/** The headers of a page without what forbids others to embed it; nothing when they forbid nothing. */
export function allowFraming(headers: Header[]): Header[] | undefined {
  let forbade = false;
  const allowed = headers.flatMap(({ name, value }) => {
    if (/^x-frame-options$/i.test(name)) {
      forbade = true;
      return [];
    }
    if (!/^content-security-policy$/i.test(name) || !/frame-ancestors/i.test(value)) return [{ name, value }];
    forbade = true;
    const rest = value.replace(/(^|[;,])\s*frame-ancestors\b[^;,]*;?/gi, '$1').trim();
    return rest ? [{ name, value: rest }] : [];
  });
  return forbade ? allowed : undefined;
}
