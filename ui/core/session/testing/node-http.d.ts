/** As much of the platform's module as the tests' engine uses. Its own types would let page code call what no page has. */
declare module "node:http" {
  interface ServedRequest extends AsyncIterable<Uint8Array> {
    method?: string;
    url?: string;
    headers: Record<string, unknown>;
    socket: { destroy(): void };
  }
  interface ServedAnswer {
    writeHead(status: number, headers: Record<string, string>): void;
    write(text: string): void;
    end(text?: string): void;
  }
  interface SmallServer {
    listen(port: number, host: string, listening: () => void): void;
    address(): { port: number } | string | null;
    closeAllConnections(): void;
    close(): void;
  }
  export function createServer(serve: (request: ServedRequest, answer: ServedAnswer) => void): SmallServer;
}
