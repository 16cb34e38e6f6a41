/*
 * Stands for Edge under Wine, which has no browser. It hands its command line and the two pipes through which the host
 * steers the browser (descriptors 3 and 4) to browserRelay.mjs, which starts this machine's Chromium with them.
 */
#include <winsock2.h>
#include <windows.h>
#include <io.h>
#include <stdio.h>
#include <stdlib.h>

static SOCKET relay;

static void send_all(const char *data, int size) {
  while (size > 0) {
    int sent = send(relay, data, size, 0);
    if (sent <= 0) ExitProcess(1);
    data += sent;
    size -= sent;
  }
}

static DWORD WINAPI pass_commands(void *commands) {
  char data[65536];
  DWORD size;
  while (ReadFile(commands, data, sizeof data, &size, NULL) && size) send_all(data, size);
  shutdown(relay, SD_SEND);
  return 0;
}

static BOOL is_pipe(HANDLE handle) {
  return handle != INVALID_HANDLE_VALUE && (intptr_t)handle != -2 && GetFileType(handle) == FILE_TYPE_PIPE;
}

int wmain(int count, wchar_t **values) {
  WSADATA sockets;
  WSAStartup(MAKEWORD(2, 2), &sockets);
  struct sockaddr_in address = {.sin_family = AF_INET, .sin_port = htons(atoi(getenv("BROWSER_RELAY")))};
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  relay = socket(AF_INET, SOCK_STREAM, 0);
  if (connect(relay, (struct sockaddr *)&address, sizeof address)) return 1;

  /* One line for each, the display first; a zero ends them. */
  char line[8192];
  const char *display = getenv("DISPLAY");
  send_all(line, snprintf(line, sizeof line, "%s\n", display ? display : ""));
  for (int i = 1; i < count; i++) {
    int size = WideCharToMultiByte(CP_UTF8, 0, values[i], -1, line, sizeof line, NULL, NULL);
    line[size - 1] = '\n';
    send_all(line, size);
  }
  send_all("", 1);

  HANDLE commands = (HANDLE)_get_osfhandle(3), answers = (HANDLE)_get_osfhandle(4);
  BOOL is_steered = is_pipe(commands);
  if (is_steered) CreateThread(NULL, 0, pass_commands, commands, 0, NULL);
  char data[65536];
  int size;
  while ((size = recv(relay, data, sizeof data, 0)) > 0) {
    DWORD written;
    for (int done = 0; is_steered && done < size; done += written) {
      if (!WriteFile(answers, data + done, size - done, &written, NULL)) ExitProcess(1);
    }
  }
  ExitProcess(0);
}
