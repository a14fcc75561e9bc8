/** A file from the page's own host. */
export async function fetchFile(path: string): Promise<Response> {
  const response = await fetch(path);
  if (!response.ok) throw new Error(String(response.status));
  return response;
}
