"""The trainer's end of the connection to games with agents: steps many agents at once, like gymnasium's vector
environments. Requires only numpy.

    env = AgentEnv(programs=2)                     # waits until 2 games have connected to env.port
    observations, info = env.reset(seed=1)
    observations, rewards, terminated, truncated, info = env.step(actions)

Actions are one integer for each of env.branches (a MultiDiscrete space), [agents, branches]. If agents also have
continuous actions (env.continuous > 0), call step(actions, continuous) with values from -1 to 1; the default is 0.
info["action_mask"] tells which choices are allowed, branch after branch, and info["asks"] which agents need an action
(those out of the game don't). A new episode starts in the step in which the last one ended;
info["final_observation"] has the last observation of the old one.
"""
import socket
import struct
import time

import numpy as np

SPACES, ASK = 1, 2  # messages from the game
ACT, RESTART = 1, 2  # messages to the game


class Link:
    """The connection to one game, with the arrays that it sends before each decision."""

    def __init__(self, connection):
        connection.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
        self.connection = connection

    def _read(self, size):
        buffer = bytearray(size)
        view = memoryview(buffer)
        while view:
            count = self.connection.recv_into(view)
            if not count:
                raise ConnectionError("the game closed the connection")
            view = view[count:]
        return buffer

    def _ints(self, count):
        return struct.unpack(f"<{count}i", self._read(4 * count))

    def receive(self):
        (kind,) = self._ints(1)
        if kind == SPACES:
            self.name = self._read(self._ints(1)[0]).decode()
            self.agents, self.observations, self.continuous, branches = self._ints(4)
            self.branches = self._ints(branches)
            n, seen, choices = self.agents, self.observations, sum(self.branches)
            self.shapes = [("seen", "f4", (n, seen)), ("final", "f4", (n, seen)), ("reward", "f4", (n,)),
                           ("end", "i4", (n,)), ("asks", "i4", (n,)), ("mask", "u1", (n, choices))]
            (kind,) = self._ints(1)
        if kind != ASK:
            raise ConnectionError("unknown message from the game")
        for name, form, shape in self.shapes:
            count = int(np.prod(shape))
            setattr(self, name, np.frombuffer(self._read(count * int(form[1])), form).reshape(shape))

    def act(self, discrete, continuous):
        self.connection.sendall(struct.pack("<i", ACT) + np.ascontiguousarray(continuous, "<f4").tobytes()
                                + np.ascontiguousarray(discrete, "<i4").tobytes())

    def restart(self, seed):
        self.connection.sendall(struct.pack("<2i", RESTART, seed))


class AgentEnv:
    def __init__(self, programs=1, port=5004, start=lambda port: None):
        """Calls start(port) once the port is open (0: any free one), to start the games. It may return their processes,
        so that the wait for them ends when one of them does."""
        with socket.create_server(("127.0.0.1", port)) as server:
            self.port = server.getsockname()[1]
            games = start(self.port) or []
            server.settimeout(1)
            self.links, latest = [], time.monotonic() + 120
            while len(self.links) < programs:
                try:
                    self.links.append(Link(server.accept()[0]))
                except TimeoutError:
                    if time.monotonic() > latest or any(game.poll() is not None for game in games):
                        raise ConnectionError("a game hasn't connected") from None
        for link in self.links:
            link.connection.settimeout(None)
            link.receive()
        first = self.links[0]
        self.name, self.observations, self.branches = first.name, first.observations, list(first.branches)
        self.continuous = first.continuous
        self.agents = sum(link.agents for link in self.links)

    def _joined(self, name):
        return np.concatenate([getattr(link, name) for link in self.links])

    def _info(self):
        return {"action_mask": self._joined("mask"), "asks": self._joined("asks") > 0}

    def reset(self, seed=None):
        seed = int(np.random.randint(2**30)) if seed is None else seed
        for i, link in enumerate(self.links):
            link.restart(seed + i * 1000)
        for link in self.links:
            link.receive()
        return self._joined("seen"), self._info()

    def step(self, actions, continuous=0):
        if np.shape(actions) != (self.agents, len(self.branches)):  # the game would wait for missing values forever
            raise ValueError("actions must have the shape [agents, branches]")
        continuous = np.broadcast_to(continuous, (self.agents, self.continuous))
        first = 0
        for link in self.links:
            rows = slice(first, first + link.agents)
            link.act(actions[rows], continuous[rows])
            first += link.agents
        for link in self.links:
            link.receive()
        end = self._joined("end")
        info = self._info()
        info["final_observation"] = self._joined("final")
        return self._joined("seen"), self._joined("reward"), end == 1, end == 2, info

    def sample(self, mask):
        """Random actions among the allowed ones."""
        chances = np.split(mask * np.random.random(mask.shape), np.cumsum(self.branches)[:-1], axis=1)
        return np.stack([chance.argmax(1) for chance in chances], axis=1)

    def close(self):
        for link in self.links:
            link.connection.close()
