"""A secure WebSocket server that we didn't write, for web_socket_test.cpp.

Makes a private CA in the folder that it is given, writes its ports to the file "ports" there, and
ends with its standard input. The path of a request chooses what it does.
"""

import asyncio
import os
import ssl
import subprocess
import sys

import websockets


def make_certificate(name, *options):
    subprocess.run(
        ["openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256", "-nodes",
         "-days", "2", "-subj", f"/CN={name}", "-keyout", f"{name}.key", "-out", f"{name}.pem",
         *options],
        check=True, capture_output=True)


def make_context(host):
    make_certificate(host, "-CA", "ca.pem", "-CAkey", "ca.key", "-addext", f"subjectAltName=DNS:{host}")
    context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    context.load_cert_chain(f"{host}.pem", f"{host}.key")
    return context


async def fragments(socket):
    yield "first "
    await (await socket.ping("between"))  # goes on only when the pong has the same payload
    yield "second"


async def talk(socket):
    try:
        if socket.path == "/fragments":
            await socket.send(fragments(socket))
        elif socket.path == "/huge":
            await socket.send("x" * (17 << 20))
        elif socket.path == "/close":
            await socket.send("goodbye")
            return
        elif socket.path == "/refuse":
            await socket.recv()
            await socket.send("ERROR\nmessage:Bad CONNECT\n\n\0")
        elif socket.path == "/only-pongs":
            await socket.wait_closed()
        async for message in socket:
            await socket.send(message)
    except websockets.ConnectionClosed:
        pass


async def misbehave(path, headers):
    if path == "/silent":
        await asyncio.Future()
    if path == "/wrong-key":
        del headers["Sec-WebSocket-Key"]
        headers["Sec-WebSocket-Key"] = "AAAAAAAAAAAAAAAAAAAAAA=="
    if path == "/missing":
        return 404, [], b""


async def main():
    os.chdir(sys.argv[1])
    make_certificate("ca")
    with open("ports.new", "w") as ports:
        for host in ("localhost", "elsewhere.test"):
            server = await websockets.serve(talk, "127.0.0.1", 0, ssl=make_context(host),
                                            process_request=misbehave, max_size=None)
            print(server.sockets[0].getsockname()[1], file=ports)
    os.rename("ports.new", "ports")
    await asyncio.get_running_loop().run_in_executor(None, sys.stdin.read)
    os._exit(0)


asyncio.run(main())
